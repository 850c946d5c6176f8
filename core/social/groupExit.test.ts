import { expect, it } from "vitest";
import { groupExitAllowed, groupExitMatches, groupExitOutcome } from "./groupExit";
import { groupDetails, groupMember, OPERATION_ID } from "./groupFixtures";

const request = (action: "quit" | "dismiss") => ({
  action,
  groupId: "g",
  clientOperationId: OPERATION_ID,
  groupCreatedAtMs: 1000,
  joinedAtMs: 2000,
});

it.each([
  ["quit", "member", {}, true],
  ["quit", "admin", { status: "banned" }, true],
  ["quit", "owner", {}, false],
  ["dismiss", "owner", {}, true],
  ["dismiss", "admin", {}, false],
  ["quit", "member", { createdAtMs: 9 }, false],
  ["quit", "member", { selfMember: groupMember({ joinedAtMs: 9 }) }, false],
  ["quit", "member", { membership: "not-joined", selfMember: null }, false],
] as const)("%s as %s over %j: %s", (action, role, group, allowed) => {
  expect(groupExitAllowed(request(action), groupDetails(role, group), "me")).toBe(allowed);
  expect(groupExitAllowed(request(action), groupDetails(role, group), "other")).toBe(false);
});

const outside = { membership: "not-joined", selfMember: null } as const;
it.each([
  [{ ...outside, createdAtMs: 9, status: "dismissed" }, "group-replaced", false, false],
  [{ selfMember: groupMember({ joinedAtMs: 9 }) }, "membership-changed", false, false],
  [{ ...outside, status: "dismissed" }, "dismissed", true, true],
  [{}, "still-member", false, false],
  [outside, "not-member", true, false],
] as const)("read back over %j: %s", (group, expected, quit, dismissed) => {
  const outcome = groupExitOutcome(request("quit"), groupDetails("member", group));
  expect(outcome).toBe(expected);
  expect(groupExitMatches(request("quit"), outcome)).toBe(quit);
  expect(groupExitMatches(request("dismiss"), outcome)).toBe(dismissed);
});
