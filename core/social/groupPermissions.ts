import { type GroupMember, type GroupMemberPresence, isGroupMemberMuted } from "./groupMembers";
import type { GroupManagementRequest } from "./groupOperationInputs";
import type { GroupDetails } from "./groupRecords";
import { isSameGeneration, targetMember } from "./groupTargets";

type Target = Pick<GroupMember, "groupId" | "userId" | "role">;

/** Owner and administrators manage a group, also while it or they themselves are muted. */
export function canManageGroup(group: GroupDetails): boolean {
  const self = group.selfMember;
  if (!self || !isUsable(group) || group.ownerUserId === undefined) return false;
  return self.role === "admin" || (self.role === "owner" && self.userId === group.ownerUserId);
}

export const canInviteGroupMembers = canManageGroup;

/** The owner removes everybody else, an administrator only ordinary members. */
export function canRemoveGroupMember(group: GroupDetails, member: Target): boolean {
  const self = group.selfMember;
  if (!self || !canManageGroup(group) || member.groupId !== group.id) return false;
  if (member.userId === self.userId || member.userId === group.ownerUserId) return false;
  return member.role !== "owner" && (self.role === "owner" || member.role === "member");
}

export const canMuteGroupMember = canRemoveGroupMember;

export function canSetGroupMemberRole(group: GroupDetails, member: Target): boolean {
  return group.selfMember?.role === "owner" && canRemoveGroupMember(group, member);
}

/** Without a successor: whether the account may hand over the group at all. */
export function canTransferGroupOwner(group: GroupDetails, successor?: Target): boolean {
  const self = group.selfMember;
  return (
    canManageGroup(group) &&
    self?.groupId === group.id &&
    self.role === "owner" &&
    self.userId === group.ownerUserId &&
    (!successor || canRemoveGroupMember(group, successor))
  );
}

export function canSetGroupMemberNickname(group: GroupDetails, member: Target): boolean {
  if (!canReadGroupMembers(group) || member.groupId !== group.id) return false;
  return member.userId === group.selfMember?.userId || canRemoveGroupMember(group, member);
}

export function canReadGroupMembers(group: GroupDetails): boolean {
  return isUsable(group) && group.selfMember?.groupId === group.id;
}

export const canReadGroupMedia = canReadGroupMembers;

export function canSendGroupText(group: GroupDetails, now: number = Date.now()): boolean {
  const self = group.selfMember;
  if (!self || !isUsable(group)) return false;
  if (self.role === "owner") return true;
  if (isGroupMemberMuted(self.muteUntilMs, now)) return false;
  return group.status !== "muted" || self.role === "admin";
}

function isUsable({ membership, status }: GroupDetails): boolean {
  return membership === "joined" && (status === "active" || status === "muted");
}

/** Whether a change may be sent now, over a fresh reading of the group and of the users it touches. */
export function groupManagementAllowed(
  request: GroupManagementRequest,
  group: GroupDetails,
  presences: readonly GroupMemberPresence[],
): boolean {
  const { kind, input } = request;
  if (group.id !== input.groupId) return false;
  switch (kind) {
    case "update-info":
    case "group-mute":
      return isSameGeneration(group, input.groupCreatedAtMs) && canManageGroup(group);
    case "invite":
      return canManageGroup(group) && !input.userIds.includes(group.selfMember?.userId ?? "");
  }
  const member = targetMember(input, presences);
  if (!member) return false;
  switch (kind) {
    case "member-nickname":
      return (
        isSameGeneration(group, input.groupCreatedAtMs) && canSetGroupMemberNickname(group, member)
      );
    case "transfer-owner":
      return (
        isSameGeneration(group, input.groupCreatedAtMs) && canTransferGroupOwner(group, member)
      );
    case "member-role":
      return canSetGroupMemberRole(group, member);
    case "member-mute":
      return canMuteGroupMember(group, member);
    case "remove-member":
      return canRemoveGroupMember(group, member);
  }
}
