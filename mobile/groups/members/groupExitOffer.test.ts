import { expect, it } from "vitest";
import type { GroupExitState } from "../../../core/session/state/groupReceipts";
import {
  GROUP_CREATED_AT,
  groupDetails,
  groupMember,
  OPERATION_ID,
} from "../../../core/social/groupFixtures";
import { groupExitOffer } from "./groupExitOffer";
import { openExitPage } from "./openExitPage";

type Details = ReturnType<typeof groupDetails>;

const request = {
  action: "quit",
  groupId: "g",
  clientOperationId: OPERATION_ID,
  groupCreatedAtMs: GROUP_CREATED_AT,
  joinedAtMs: 2000,
} as const;
const receipt = (state: "pending" | "uncertain" | "unconfirmed" | "confirmed"): GroupExitState => ({
  state,
  request,
  submitted: true,
});
const gone = groupDetails("member", { membership: "not-joined", selfMember: null });
const joinedAgain = groupDetails("member", { selfMember: groupMember({ joinedAtMs: 9000 }) });

it.each<[string, GroupExitState, Details, string | undefined, boolean]>([
  ["a member", { state: "idle" }, groupDetails(), "quit", false],
  ["the owner", { state: "idle" }, groupDetails("owner"), "dismiss", false],
  ["a stranger", { state: "idle" }, gone, undefined, false],
  ["a running request", receipt("pending"), groupDetails(), undefined, false],
  ["an unknown outcome", receipt("uncertain"), groupDetails(), undefined, false],
  ["a refused request", receipt("unconfirmed"), groupDetails(), "continue", false],
  ["somebody who has left", receipt("confirmed"), gone, undefined, true],
  ["somebody who came back", receipt("confirmed"), joinedAgain, "quit", false],
])("offers %s the way out that fits", (_, state, details, control, matched) => {
  const sight = { receipt: state, details, detailsCurrent: true, check: undefined, failed: false };
  expect(groupExitOffer(sight)).toMatchObject({ control, matched });
});

it("pages through the open requests, and falls back when the last page is gone", () => {
  const open = Array.from({ length: 21 }, () => receipt("uncertain"));
  const states = [receipt("confirmed"), ...open];
  expect(openExitPage(states, 1)).toMatchObject({ page: 1, pages: 2, count: 21 });
  expect(openExitPage(states, 1).records).toHaveLength(1);
  expect(openExitPage(states.slice(1, -1), 1)).toMatchObject({ page: 0, pages: 1, count: 20 });
});
