import type { OpenImGroupMember } from "../../core/openim/library/records";
import { GroupMemberRole, GroupStatus } from "../../core/openim/library/values";
import type { GroupHistoryPolicy } from "../../core/social/groupHistoryRecords";
import { noPermission, notFound } from "../failures";
import type { Hub } from "../Hub";
import type { GroupRow, MemberRow, Stored } from "../store/records";
import { changeView, groupPlace, openView, participants } from "./conversations";
import { givenNickname } from "./groupNames";

export function groupOf(hub: Hub, groupID: string): Stored<GroupRow> {
  const group = hub.tables.group.get(groupID);
  if (!group) throw notFound("GroupIDNotFoundError");
  return group;
}

/** The membership of somebody who is in the group now. */
export function memberOf(hub: Hub, groupID: string, userID: string): Stored<MemberRow> | undefined {
  const member = hub.tables.member.get(groupID, userID);
  return member?.leftSeq === undefined ? member : undefined;
}

export function memberIDs(hub: Hub, groupID: string): string[] {
  return participants(hub, groupPlace(groupID));
}

export function managerIDs(hub: Hub, groupID: string): string[] {
  return memberIDs(hub, groupID).filter((id) => isManager(memberOf(hub, groupID, id)));
}

export function isManager(member: MemberRow | undefined): boolean {
  return member !== undefined && member.roleLevel > GroupMemberRole.Normal;
}

export function assertMember(hub: Hub, groupID: string, own: string): MemberRow {
  const member = memberOf(hub, groupID, own);
  if (!member) throw noPermission("NotInGroupYetError");
  return member;
}

/** A member of a group that is neither banned nor dismissed. */
export function assertActiveMember(hub: Hub, groupID: string, own: string): MemberRow {
  const group = groupOf(hub, groupID);
  const member = assertMember(hub, groupID, own);
  if (!isActive(group)) throw noPermission("GroupClosed");
  return member;
}

/** Owner or admin of such a group. */
export function assertManager(hub: Hub, groupID: string, own: string): MemberRow {
  const member = assertActiveMember(hub, groupID, own);
  if (!isManager(member)) throw noPermission();
  return member;
}

export function canManage(hub: Hub, groupID: string, own: string): boolean {
  const group = hub.tables.group.get(groupID);
  return group !== undefined && isActive(group) && isManager(memberOf(hub, groupID, own));
}

export function isActive({ status }: GroupRow): boolean {
  return status === GroupStatus.Normal || status === GroupStatus.Muted;
}

/** Somebody that the caller ranks above; nobody ranks above the owner. */
export function assertAbove(hub: Hub, groupID: string, own: string, target: string): MemberRow {
  const manager = assertManager(hub, groupID, own);
  const member = memberOf(hub, groupID, target);
  if (!member) throw notFound("UserNotInGroup");
  if (own === target || manager.roleLevel <= member.roleLevel) throw noPermission();
  return member;
}

export function changeMember(
  hub: Hub,
  groupID: string,
  userID: string,
  change: Partial<MemberRow>,
): void {
  const row = hub.tables.member.get(groupID, userID);
  if (!row) throw notFound("UserNotInGroup");
  hub.store.put("member", groupID, userID, { ...row, ...change });
}

/** What a new member may read of earlier messages is settled at joining, by the rule of that day. */
export function addMember(
  hub: Hub,
  groupID: string,
  userID: string,
  roleLevel: number = GroupMemberRole.Normal,
): void {
  const { policy } = groupOf(hub, groupID).history;
  const earlier = hub.tables.member.get(groupID, userID);
  const now = hub.now();
  const { id } = groupPlace(groupID);
  const { maxSeq } = hub.store.messages.chat(id);
  hub.store.put("member", groupID, userID, {
    nickname: givenNickname(hub, groupID, userID),
    roleLevel,
    // Tells one membership from the next, also when the clock was ahead before.
    joinTime: Math.max(now, (earlier?.joinTime ?? 0) + 1),
    // Leaving does not end a mute.
    muteEndTime: earlier?.muteEndTime ?? 0,
    sinceMs: readableSince(policy, now),
    ...(policy.mode === "none" && { sinceSeq: maxSeq + 1 }),
    joined: hub.store.order + 1,
  });
  openView(hub, userID, id);
  // What was written before is there to look up; only what follows is new to whoever joins.
  changeView(hub, userID, id, { readSeq: maxSeq });
  hub.connections.tellRow(userID, id);
}

function readableSince(policy: GroupHistoryPolicy, now: number): number {
  if (policy.mode === "since") return Math.min(now, Date.parse(policy.date));
  return policy.mode === "all" ? 0 : now;
}

/** The conversation stays, readable up to the last message of the membership. */
export function endMembership(hub: Hub, groupID: string, userID: string): void {
  const { id } = groupPlace(groupID);
  changeMember(hub, groupID, userID, {
    leftSeq: hub.store.messages.chat(id).maxSeq,
    roleLevel: GroupMemberRole.Normal,
  });
  hub.connections.tellRow(userID, id);
}

export function memberRecord(hub: Hub, groupID: string, userID: string): OpenImGroupMember {
  const member = hub.tables.member.get(groupID, userID);
  if (!member) throw notFound("UserNotInGroup");
  return {
    groupID,
    userID,
    nickname: member.nickname || (hub.account(userID)?.displayName ?? ""),
    faceURL: "",
    roleLevel: member.roleLevel,
    joinTime: member.joinTime,
    muteEndTime: member.muteEndTime > hub.now() ? member.muteEndTime : 0,
  };
}

/** Owner first, then admins, then by time of joining. */
function sortedMembers(hub: Hub, groupID: string): OpenImGroupMember[] {
  return memberIDs(hub, groupID)
    .map((id) => memberRecord(hub, groupID, id))
    .sort((a, b) => b.roleLevel - a.roleLevel || a.joinTime - b.joinTime);
}

/** The member list as the caller may see it: ordinary members may be shown managers only. */
export function readableMembers(hub: Hub, groupID: string, own: string): OpenImGroupMember[] {
  const self = assertActiveMember(hub, groupID, own);
  const members = sortedMembers(hub, groupID);
  if (groupOf(hub, groupID).lookMemberInfo === 0 || isManager(self)) return members;
  return members.filter(({ roleLevel }) => roleLevel > GroupMemberRole.Normal);
}

/** Names match without regard to the case of A to Z. */
export function matchesNickname({ nickname }: OpenImGroupMember, keyword: string): boolean {
  return lowerAscii(nickname).includes(lowerAscii(keyword));
}

function lowerAscii(value: string): string {
  return value.replace(/[A-Z]+/g, (letters) => letters.toLowerCase());
}
