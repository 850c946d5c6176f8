import type { GroupMember } from "./groupMembers";
import type { GroupDetails } from "./groupRecords";

/** Records for tests. */

export const GROUP_CREATED_AT = 1000;
export const OPERATION_ID = "22222222-2222-4222-8222-222222222222";

export function groupMember(fields: Partial<GroupMember> = {}): GroupMember {
  return {
    groupId: "g",
    userId: "me",
    displayName: "Me",
    role: "member",
    joinedAtMs: 2000,
    ...fields,
  };
}

/** A group that "me" has joined in the given role. */
export function groupDetails(
  role: GroupMember["role"] = "member",
  fields: Partial<GroupDetails> = {},
): GroupDetails {
  return {
    id: "g",
    name: "Town hall",
    announcement: "",
    ownerUserId: role === "owner" ? "me" : "boss",
    memberCount: 3,
    createdAtMs: GROUP_CREATED_AT,
    status: "active",
    joinRule: "approval-required",
    membership: "joined",
    selfMember: groupMember({ role }),
    ...fields,
  };
}
