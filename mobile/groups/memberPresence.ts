import { CoreError } from "../../core/kernel/CoreError";
import type { GroupMember, GroupMemberPresence } from "../../core/social/groupMembers";
import type { TransferGroupOwnerInput } from "../../core/social/groupOperationInputs";
import { groupManagementAllowed } from "../../core/social/groupPermissions";
import type { GroupDetails } from "../../core/social/groupRecords";

/** The one answer of a lookup of one user; fails when it is anything else. */
export function nativeGroupMemberPresence(
  groupId: string,
  userId: string,
  presences: readonly GroupMemberPresence[],
): GroupMemberPresence {
  const [presence] = presences;
  if (presences.length === 1 && presence?.userId === userId && isOf(groupId, presence)) {
    return presence;
  }
  throw new CoreError("INVALID_GROUP", "成员身份尚未完整核对，请重新加载。");
}

/** Whoever has left and joined again is another member. */
export function sameNativeGroupMember(a: GroupMember, b: GroupMember): boolean {
  return a.groupId === b.groupId && a.userId === b.userId && a.joinedAtMs === b.joinedAtMs;
}

/** Whether a hand-over may still be sent as it was confirmed: `details` and `member` have just been read. */
export function nativeGroupOwnerTransferUnchanged(
  input: TransferGroupOwnerInput,
  expectedRole: GroupMember["role"],
  details: GroupDetails,
  member: GroupMember,
): boolean {
  return (
    member.role === expectedRole &&
    groupManagementAllowed({ kind: "transfer-owner", input }, details, [
      { userId: member.userId, state: "member", member },
    ])
  );
}

const MAX_INVITED = 50;

/** Of the people chosen for an invitation, those who are not in the group yet, and those who are. */
export function nativeInvitationCandidates(
  groupId: string,
  selectedUserIds: readonly string[],
  presences: readonly GroupMemberPresence[],
): { readonly userIds: string[]; readonly existingUserIds: string[] } {
  const open = new Set(selectedUserIds);
  const isComplete =
    open.size >= 1 &&
    open.size <= MAX_INVITED &&
    open.size === selectedUserIds.length &&
    open.size === presences.length;
  if (!isComplete) {
    throw new CoreError("INVALID_GROUP", "尚未完整核对所选好友，请重新检查。");
  }
  for (const presence of presences) {
    if (!open.delete(presence.userId) || !isOf(groupId, presence)) {
      throw new CoreError("INVALID_GROUP", "所选好友的群身份尚未确认，请重新检查。");
    }
  }
  const idsOf = (state: GroupMemberPresence["state"]) =>
    presences.filter((presence) => presence.state === state).map(({ userId }) => userId);
  return { userIds: idsOf("not-member"), existingUserIds: idsOf("member") };
}

function isOf(groupId: string, presence: GroupMemberPresence): boolean {
  return (
    presence.state !== "member" ||
    (presence.member.groupId === groupId && presence.member.userId === presence.userId)
  );
}
