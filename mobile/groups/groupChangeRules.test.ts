import { expect, it } from "vitest";
import {
  GROUP_CREATED_AT,
  groupDetails,
  groupMember,
  OPERATION_ID,
} from "../../core/social/groupFixtures";
import type { GroupMemberPresence } from "../../core/social/groupMembers";
import type { GroupInfoDraft } from "../../core/social/workflows/GroupManagementDrafts";
import { isOwnGroupInfoChange, settleNativeGroupInfo } from "./groupInfoSubmission";
import {
  nativeGroupMemberPresence,
  nativeGroupOwnerTransferUnchanged,
  nativeInvitationCandidates,
} from "./memberPresence";

const ben = groupMember({ userId: "ben" });
const isBen: GroupMemberPresence = { userId: "ben", state: "member", member: ben };
const noCat: GroupMemberPresence = { userId: "cat", state: "not-member" };

it.each([
  ["nothing typed since", "Boats", "New", { name: "Boat club", announcement: "New" }],
  ["a name typed since", "Boats & oars", "New", { name: "Boats & oars", announcement: "New" }],
])("a saved edit settles with %s", (_, name, announcement, expected) => {
  const draft: GroupInfoDraft = {
    groupCreatedAtMs: GROUP_CREATED_AT,
    baseName: "Old",
    baseAnnouncement: "",
    name,
    announcement,
    submittedOperationId: "1",
  };
  const before = { ...draft };
  const submission = {
    operationId: "2",
    name: "Boat club",
    announcement: "New",
    submittedName: "Boats",
    submittedAnnouncement: "New",
  };
  const old = groupDetails("owner", { name: "Old", announcement: "" });
  const saved = groupDetails("owner", { name: "Boat club", announcement: "New" });
  expect(settleNativeGroupInfo(draft, submission, old)).toBe(false);
  expect(draft).toEqual(before);
  const sent = { ...submission, operationId: "1" };
  expect([old, saved].map((details) => isOwnGroupInfoChange(sent, details))).toEqual([false, true]);
  expect(settleNativeGroupInfo(draft, sent, old)).toBe(true);
  expect(draft).toMatchObject({ ...expected, baseName: "Boat club", baseAnnouncement: "New" });
  expect(settleNativeGroupInfo(draft, sent, saved)).toBe(false);
  // The group that was known then may show the old texts still. A later one with other texts is somebody's change.
  expect([old, { ...old }].map((details) => isOwnGroupInfoChange(sent, details))).toEqual([
    true,
    false,
  ]);
});

it("the lookup of one member takes only the one answer about that member", () => {
  expect(nativeGroupMemberPresence("g", "ben", [isBen])).toBe(isBen);
  expect(nativeGroupMemberPresence("g", "cat", [noCat])).toBe(noCat);
  for (const [groupId, answer] of [
    ["g", []],
    ["g", [isBen, isBen]],
    ["g", [noCat]],
    ["other", [isBen]],
  ] as const) {
    expect(() => nativeGroupMemberPresence(groupId, "ben", answer)).toThrow("成员身份尚未完整核对");
  }
});

it("a hand-over is sent only as it was confirmed", () => {
  const input = {
    groupId: "g",
    userId: "ben",
    joinedAtMs: ben.joinedAtMs,
    clientOperationId: OPERATION_ID,
    groupCreatedAtMs: GROUP_CREATED_AT,
  };
  const unchanged = (details = groupDetails("owner"), member = ben) =>
    nativeGroupOwnerTransferUnchanged(input, "member", details, member);
  expect(unchanged()).toBe(true);
  expect(unchanged(undefined, { ...ben, role: "admin" })).toBe(false);
  expect(unchanged(undefined, { ...ben, joinedAtMs: 9 })).toBe(false);
  expect(unchanged(groupDetails("owner", { createdAtMs: 9 }))).toBe(false);
  expect(unchanged(groupDetails("admin"))).toBe(false);
});

it("an invitation goes to those who are not in the group", () => {
  expect(nativeInvitationCandidates("g", ["ben", "cat"], [noCat, isBen])).toEqual({
    userIds: ["cat"],
    existingUserIds: ["ben"],
  });
  const many = Array.from({ length: 51 }, (_, at) => `user${at}`);
  const absent = many.map((userId) => ({ userId, state: "not-member" }) as const);
  for (const [selected, presences, message] of [
    [[], [], "尚未完整核对"],
    [many, absent, "尚未完整核对"],
    [["ben", "ben"], [isBen, isBen], "尚未完整核对"],
    [["ben", "cat"], [isBen], "尚未完整核对"],
    [["ben", "dan"], [isBen, noCat], "群身份尚未确认"],
    [["ben", "cat"], [isBen, isBen], "群身份尚未确认"],
  ] as const) {
    expect(() => nativeInvitationCandidates("g", selected, presences)).toThrow(message);
  }
});
