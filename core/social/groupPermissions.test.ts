import { describe, expect, it } from "vitest";
import { groupDetails, groupMember, OPERATION_ID } from "./groupFixtures";
import { type GroupMember, PERMANENT_GROUP_MUTE_END_MS } from "./groupMembers";
import { type GroupManagementRequest, UpdateGroupInfoInputSchema } from "./groupOperationInputs";
import {
  canManageGroup,
  canMuteGroupMember,
  canReadGroupMembers,
  canRemoveGroupMember,
  canSendGroupText,
  canSetGroupMemberNickname,
  canSetGroupMemberRole,
  canTransferGroupOwner,
  groupManagementAllowed,
} from "./groupPermissions";
import type { GroupDetails } from "./groupRecords";

const self = (role: GroupMember["role"]) => groupMember({ role });
const other = (role: GroupMember["role"]) =>
  groupMember({ userId: role === "owner" ? "boss" : "other", role });

/** What the account may do to a member: remove, mute, role, transfer, nickname. */
function rights(group: GroupDetails, member: GroupMember): string {
  return [
    canRemoveGroupMember(group, member) && "remove",
    canMuteGroupMember(group, member) && "mute",
    canSetGroupMemberRole(group, member) && "role",
    canTransferGroupOwner(group, member) && "transfer",
    canSetGroupMemberNickname(group, member) && "nickname",
  ]
    .filter(Boolean)
    .join(" ");
}

describe("rights in a group", () => {
  const all = "remove mute role transfer nickname";
  it.each([
    ["owner", other("admin"), all],
    ["owner", other("member"), all],
    ["owner", self("owner"), "nickname"],
    ["admin", other("owner"), ""],
    ["admin", other("admin"), ""],
    ["admin", other("member"), "remove mute nickname"],
    ["admin", self("admin"), "nickname"],
    ["member", other("member"), ""],
    ["member", self("member"), "nickname"],
    ["owner", { ...other("member"), groupId: "h" }, ""],
  ] as const)("%s towards %o", (role, member, expected) => {
    expect(rights(groupDetails(role), member)).toBe(expected);
    expect(rights(groupDetails(role, { status: "muted" }), member)).toBe(expected);
    expect(rights(groupDetails(role, { status: "banned" }), member)).toBe("");
  });

  it("end with the membership, and in a banned group", () => {
    const left = groupDetails("owner", { membership: "not-joined", selfMember: null });
    for (const group of [left, groupDetails("owner", { status: "banned" })]) {
      expect(
        [canManageGroup, canReadGroupMembers, canSendGroupText].some((may) => may(group)),
      ).toBe(false);
    }
  });

  it.each([
    ["owner", "muted", 6000, true],
    ["admin", "muted", undefined, true],
    ["admin", "muted", 6000, false],
    ["member", "muted", undefined, false],
    ["member", "active", 5000, false],
    ["member", "active", 4999, true],
    ["member", "active", PERMANENT_GROUP_MUTE_END_MS, false],
  ] as const)("to write: %s in a group that is %s, muted until %s", (role, status, end, may) => {
    const selfMember = groupMember({ role, muteUntilMs: end });
    expect(canSendGroupText(groupDetails(role, { status, selfMember }), 5000)).toBe(may);
  });
});

describe("a change of a group", () => {
  const operation = { groupId: "g", clientOperationId: OPERATION_ID };
  const target = { ...operation, userId: "other", joinedAtMs: 2000 };
  const present = { userId: "other", state: "member", member: other("member") } as const;
  it.each<[string, GroupManagementRequest, boolean]>([
    [
      "in another group",
      { kind: "group-mute", input: { ...operation, groupId: "h", muted: true } },
      false,
    ],
    [
      "of another generation",
      { kind: "group-mute", input: { ...operation, muted: true, groupCreatedAtMs: 9 } },
      false,
    ],
    ["of the whole group", { kind: "group-mute", input: { ...operation, muted: true } }, true],
    [
      "that invites oneself",
      { kind: "invite", input: { ...operation, userIds: ["x", "me"] } },
      false,
    ],
    ["of a member", { kind: "remove-member", input: target }, true],
    [
      "of a later membership",
      { kind: "remove-member", input: { ...target, joinedAtMs: 1 } },
      false,
    ],
    ["of someone unknown", { kind: "remove-member", input: { ...target, userId: "x" } }, false],
    [
      "of the owner",
      { kind: "transfer-owner", input: { ...target, groupCreatedAtMs: 1000 } },
      true,
    ],
    [
      "of an earlier group's owner",
      { kind: "transfer-owner", input: { ...target, groupCreatedAtMs: 9 } },
      false,
    ],
  ])("%s", (_name, request, allowed) => {
    expect(groupManagementAllowed(request, groupDetails("owner"), [present])).toBe(allowed);
    const admin = groupManagementAllowed(request, groupDetails("admin"), [present]);
    expect(admin).toBe(allowed && request.kind !== "transfer-owner");
  });

  it("names what it changes, in the service's spelling", () => {
    const parse = (patch: object) =>
      UpdateGroupInfoInputSchema.safeParse({ ...operation, ...patch });
    expect(parse({ groupCreatedAtMs: 1 }).error?.issues[0]?.message).toBe("Empty group patch");
    expect(parse({ announcement: "\n\ufeffa  b\u0085 " }).data?.announcement).toBe("\ufeffa  b");
    expect(parse({ announcement: `${"a".repeat(16_384)} ` }).success).toBe(false);
    expect(parse({ avatar: null }).success).toBe(true);
  });
});
