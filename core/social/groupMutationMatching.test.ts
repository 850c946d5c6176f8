import { describe, expect, it } from "vitest";
import { groupDetails, groupMember, OPERATION_ID } from "./groupFixtures";
import { type GroupMemberPresence, PERMANENT_GROUP_MUTE_END_MS } from "./groupMembers";
import { groupMutationMatches } from "./groupMutationMatching";
import type { GroupManagementRequest } from "./groupOperationInputs";
import type { GroupDetails } from "./groupRecords";

const operation = { groupId: "g", clientOperationId: OPERATION_ID };
const target = { ...operation, userId: "u", joinedAtMs: 2000 };
const present = (fields = {}): GroupMemberPresence => ({
  userId: "u",
  state: "member",
  member: groupMember({ userId: "u", ...fields }),
});
const absent: GroupMemberPresence = { userId: "u", state: "not-member" };

describe("a mute read back", () => {
  const sent = 1_000_000;
  const minute = 60_000;
  const timing = { startedAtMs: sent, settledAtMs: sent + 500 };
  const longer = { ...timing, earlierMuteEndMs: sent + minute };
  it.each([
    // Whatever the server's clock says.
    [60, sent + minute, 50_000, timing, true],
    [60, sent + 60 * minute, 50_000, timing, true],
    [60, sent - 60 * minute, 50_000, timing, true],
    [60, sent + minute, 50_000, longer, false],
    [60, sent + minute + 1, 50_000, longer, true],
    [60, undefined, 50_000, longer, false],
    [60, undefined, 62_501, timing, "expired"],
    [60, undefined, 62_500, timing, false],
    [60, undefined, 62_501, { startedAtMs: sent }, false],
    [60, PERMANENT_GROUP_MUTE_END_MS, 50_000, timing, false],
    ["permanent", PERMANENT_GROUP_MUTE_END_MS, 0, timing, true],
    ["permanent", sent + minute, 0, timing, false],
    [0, undefined, 0, timing, true],
    [0, sent - 1, 0, timing, true],
    [0, sent, 0, timing, false],
  ] as const)("of %s s that ends at %s, %s ms later", (seconds, end, later, times, expected) => {
    const result = groupMutationMatches(
      { kind: "member-mute", input: { ...target, mutedSeconds: seconds } },
      groupDetails(),
      [present({ muteUntilMs: end })],
      times,
      sent + later,
    );
    expect(result).toEqual(
      expected === "expired" ? { matches: true, expired: true } : { matches: expected },
    );
  });
});

describe("a change read back", () => {
  const photo = { instanceId: OPERATION_ID, mediaId: OPERATION_ID, groupCreatedAtMs: 1000 };
  it.each<[GroupManagementRequest, Partial<GroupDetails>, GroupMemberPresence[], boolean]>([
    [{ kind: "group-mute", input: { ...operation, muted: true } }, { status: "muted" }, [], true],
    [
      { kind: "group-mute", input: { ...operation, muted: false } },
      { status: "banned" },
      [],
      false,
    ],
    [
      { kind: "update-info", input: { ...operation, hideMemberList: true } },
      { hideMemberList: true },
      [],
      true,
    ],
    [{ kind: "update-info", input: { ...operation, hideMemberList: false } }, {}, [], false],
    [{ kind: "update-info", input: { ...operation, avatar: null } }, {}, [], true],
    [{ kind: "update-info", input: { ...operation, avatar: null } }, { avatar: photo }, [], false],
    [{ kind: "invite", input: { ...operation, userIds: ["u", "v"] } }, {}, [present()], false],
    [{ kind: "invite", input: { ...operation, userIds: ["u"] } }, {}, [present()], true],
    [{ kind: "remove-member", input: target }, {}, [absent], true],
    [{ kind: "remove-member", input: target }, {}, [], false],
    [
      { kind: "member-role", input: { ...target, role: "admin" } },
      {},
      [present({ role: "admin" })],
      true,
    ],
    [
      { kind: "member-role", input: { ...target, role: "admin" } },
      {},
      [present({ role: "admin", joinedAtMs: 1 })],
      false,
    ],
    [
      { kind: "transfer-owner", input: { ...target, groupCreatedAtMs: 1000 } },
      { ownerUserId: "u" },
      [present({ role: "owner" })],
      true,
    ],
    [
      { kind: "transfer-owner", input: { ...target, groupCreatedAtMs: 1000 } },
      {},
      [present({ role: "owner" })],
      false,
    ],
  ])("%j over %j", (request, group, presences, matches) => {
    const details = groupDetails("member", group);
    expect(groupMutationMatches(request, details, presences, { startedAtMs: 0 })).toEqual({
      matches,
    });
  });
});
