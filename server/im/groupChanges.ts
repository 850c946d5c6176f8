import { z } from "zod";
import { MAX_ANNOUNCEMENT_LENGTH } from "../../core/kernel/limits";
import type { OpenImGroup } from "../../core/openim/library/records";
import {
  GroupMemberRole,
  GroupStatus,
  GroupVerification,
  MessageType,
  OpenImErrorCode,
} from "../../core/openim/library/values";
import { PERMANENT_GROUP_MUTE_END_MS } from "../../core/social/groupMembers";
import { MAX_MUTE_SECONDS } from "../../core/social/groupOperationInputs";
import { badArgument, noPermission, notFound, ServiceError, tooMuch } from "../failures";
import type { Hub } from "../Hub";
import type { GroupRow, MemberRow } from "../store/records";
import { type CallTable, groupID, shownName, text, userID, userIDs } from "./callTable";
import { groupPlace } from "./conversations";
import { addNotice } from "./delivery";
import { settleApplication } from "./groupApplications";
import {
  addMember,
  assertAbove,
  assertActiveMember,
  assertManager,
  changeMember,
  endMembership,
  groupOf,
  memberIDs,
  memberOf,
  memberRecord,
} from "./groupMembers";
import { assertNicknameFree, givenNickname } from "./groupNames";
import { groupRecord, joinedGroups } from "./groups";
import { assertFriends } from "./sending";

const switchValue = z.union([z.literal(0), z.literal(1)]);
const targets = z.object({ groupID, userIDList: userIDs.min(1), reason: text(1024) });

export const groupChangeCalls: CallTable<
  | "createGroup"
  | "setGroupInfo"
  | "inviteUserToGroup"
  | "kickGroupMember"
  | "changeGroupMemberMute"
  | "changeGroupMute"
  | "setGroupMemberInfo"
  | "transferGroupOwner"
  | "quitGroup"
  | "dismissGroup"
> = {
  createGroup: {
    argument: z.object({
      memberUserIDs: userIDs,
      groupInfo: z.object({
        groupID: z.string().regex(/^[A-Za-z0-9_-]{1,256}$/),
        groupName: shownName,
        groupType: z.literal(2),
        ex: text(200_000),
      }),
    }),
    run(hub, { userID: own }, { memberUserIDs, groupInfo }) {
      const { groupID: id, groupName, ex } = groupInfo;
      if (hub.tables.group.get(id)) {
        throw new ServiceError(OpenImErrorCode.DuplicateKey, "GroupIDExisted");
      }
      const invited = [...new Set(memberUserIDs)].filter((member) => member !== own);
      assertMayAdd(hub, own, invited);
      const rows = 1 + invited.length;
      if (!hub.allowance.take(own, "records", ex.length, rows)) throw tooMuch();
      hub.store.put("group", id, "", {
        groupID: id,
        groupName,
        notification: "",
        ownerUserID: own,
        createTime: hub.now(),
        status: GroupStatus.Normal,
        ex,
        faceURL: "",
        needVerification: GroupVerification.ApplyNeedInviteNot,
        applyMemberFriend: 0,
        lookMemberInfo: 0,
        visibility: { isPublic: false, revision: 0 },
        history: { policy: { mode: "all" }, revision: 0 },
      });
      addMember(hub, id, own, GroupMemberRole.Owner);
      for (const member of invited) addMember(hub, id, member);
      hub.connections.tell([own, ...invited], "OnJoinedGroupAdded", groupRecord(hub, id));
      addNotice(hub, groupPlace(id), MessageType.GroupCreated, own, { groupName });
      return groupRecord(hub, id, own);
    },
  },
  setGroupInfo: {
    argument: z.object({
      groupID,
      groupName: shownName.optional(),
      notification: text(MAX_ANNOUNCEMENT_LENGTH).optional(),
      faceURL: text(256).optional(),
      needVerification: z.number().int().min(0).max(2).optional(),
      applyMemberFriend: switchValue.optional(),
      lookMemberInfo: switchValue.optional(),
    }),
    run(hub, { userID: own }, { groupID: id, ...change }) {
      assertManager(hub, id, own);
      changeGroup(hub, own, id, change);
      for (const type of infoNotices(change)) addNotice(hub, groupPlace(id), type, own);
      return undefined;
    },
  },
  inviteUserToGroup: {
    argument: targets,
    run(hub, { userID: own }, { groupID: id, userIDList }) {
      assertManager(hub, id, own);
      const news = [...new Set(userIDList)].filter((target) => !memberOf(hub, id, target));
      assertMayAdd(hub, own, news);
      if (!hub.allowance.take(own, "records", 0, news.length)) throw tooMuch();
      welcome(hub, id, news, MessageType.MemberInvited, own);
      return undefined;
    },
  },
  kickGroupMember: {
    argument: targets,
    run(hub, { userID: own }, { groupID: id, userIDList }) {
      const out = [...new Set(userIDList)].filter((target) => memberOf(hub, id, target));
      for (const target of out) assertAbove(hub, id, own, target);
      farewell(hub, id, out, MessageType.MemberKicked, own);
      return undefined;
    },
  },
  changeGroupMemberMute: {
    argument: z.object({
      groupID,
      userID,
      mutedSeconds: z.number().int().min(0).max(MAX_MUTE_SECONDS),
    }),
    run(hub, { userID: own }, { groupID: id, userID: target, mutedSeconds }) {
      muteMember(hub, own, id, target, mutedSeconds ? hub.now() + mutedSeconds * 1000 : 0);
      return undefined;
    },
  },
  changeGroupMute: {
    argument: z.object({ groupID, isMute: z.boolean() }),
    run(hub, { userID: own }, { groupID: id, isMute }) {
      assertManager(hub, id, own);
      changeGroup(hub, own, id, { status: isMute ? GroupStatus.Muted : GroupStatus.Normal });
      const notice = isMute ? MessageType.GroupMuted : MessageType.GroupCancelMuted;
      addNotice(hub, groupPlace(id), notice, own);
      return undefined;
    },
  },
  setGroupMemberInfo: {
    argument: z.object({
      groupID,
      userID,
      roleLevel: z
        .union([z.literal(GroupMemberRole.Normal), z.literal(GroupMemberRole.Admin)])
        .optional(),
      nickname: shownName.optional(),
    }),
    run(hub, { userID: own }, { groupID: id, userID: target, ...change }) {
      if (own === target) assertActiveMember(hub, id, own);
      else assertAbove(hub, id, own, target);
      if (change.roleLevel !== undefined && groupOf(hub, id).ownerUserID !== own) {
        throw noPermission();
      }
      if (change.roleLevel !== undefined && own === target) throw noPermission();
      if (change.nickname !== undefined) assertNicknameFree(hub, id, target, change.nickname);
      changeMemberOpenly(hub, id, target, change);
      return undefined;
    },
  },
  transferGroupOwner: {
    argument: z.object({ groupID, newOwnerUserID: userID }),
    run(hub, { userID: own }, { groupID: id, newOwnerUserID }) {
      assertAbove(hub, id, own, newOwnerUserID);
      if (groupOf(hub, id).ownerUserID !== own) throw noPermission();
      changeMemberOpenly(hub, id, own, { roleLevel: GroupMemberRole.Normal });
      // Nobody could let a muted owner speak again.
      const owner = { roleLevel: GroupMemberRole.Owner, muteEndTime: 0 };
      changeMemberOpenly(hub, id, newOwnerUserID, owner);
      // What the group was made with may be long, and is of use to its maker alone.
      changeGroup(hub, own, id, { ownerUserID: newOwnerUserID, ex: "" });
      addNotice(hub, groupPlace(id), MessageType.GroupOwnerTransferred, own, { newOwnerUserID });
      return undefined;
    },
  },
  quitGroup: {
    argument: groupID,
    run(hub, { userID: own }, id) {
      if (!memberOf(hub, id, own)) return undefined;
      if (groupOf(hub, id).ownerUserID === own) throw badArgument("Owner can't quit");
      farewell(hub, id, [own], MessageType.MemberQuit, own);
      return undefined;
    },
  },
  dismissGroup: {
    argument: groupID,
    run(hub, { userID: own }, id) {
      const group = groupOf(hub, id);
      if (group.ownerUserID !== own) throw noPermission();
      if (group.status === GroupStatus.Dismissed) return undefined;
      const everyone = memberIDs(hub, id);
      addNotice(hub, groupPlace(id), MessageType.GroupDismissed, own);
      changeGroup(hub, own, id, { status: GroupStatus.Dismissed }, false);
      for (const member of everyone) endMembership(hub, id, member);
      hub.connections.tell(everyone, "OnGroupDismissed", groupRecord(hub, id));
      return undefined;
    },
  },
};

/** People are brought into a group by their friends only. */
function assertMayAdd(hub: Hub, own: string, news: readonly string[]): void {
  for (const target of news) {
    if (!hub.account(target)) throw notFound("UserIDNotFoundError");
    assertFriends(hub, own, target);
  }
}

/** New members, with the line in the chat that tells of them. */
export function welcome(
  hub: Hub,
  id: string,
  news: readonly string[],
  notice: number,
  actor: string,
): void {
  const [first] = news;
  if (first === undefined) return;
  const earlier = memberIDs(hub, id);
  for (const target of news) {
    addMember(hub, id, target);
    settleApplication(hub, id, target, actor);
  }
  hub.connections.tell(news, "OnJoinedGroupAdded", shortRecord(hub, id));
  // Apps then read the group anew: told of each, hundreds of members would hear of hundreds.
  hub.connections.tell(earlier, "OnGroupMemberAdded", memberRecord(hub, id, first));
  addNotice(hub, groupPlace(id), notice, actor);
}

function farewell(
  hub: Hub,
  id: string,
  out: readonly string[],
  notice: number,
  actor: string,
): void {
  const [first] = out;
  if (first === undefined) return;
  addNotice(hub, groupPlace(id), notice, actor);
  for (const target of out) endMembership(hub, id, target);
  hub.connections.tell(out, "OnJoinedGroupDeleted", shortRecord(hub, id));
  // One tells enough here too.
  const payload = memberRecord(hub, id, first);
  hub.connections.tell(memberIDs(hub, id), "OnGroupMemberDeleted", payload);
}

/** Somebody may be added and removed again and again, and an announcement may be long. */
function shortRecord(hub: Hub, id: string): OpenImGroup {
  return { ...groupRecord(hub, id), notification: "" };
}

/** `endTime` 0 lifts the mute. */
export function muteMember(
  hub: Hub,
  own: string,
  id: string,
  target: string,
  endTime: number = PERMANENT_GROUP_MUTE_END_MS,
): void {
  assertAbove(hub, id, own, target);
  changeMemberOpenly(hub, id, target, { muteEndTime: endTime });
  const notice = endTime ? MessageType.GroupMemberMuted : MessageType.GroupMemberCancelMuted;
  addNotice(hub, groupPlace(id), notice, own, { userID: target });
}

function changeMemberOpenly(
  hub: Hub,
  id: string,
  target: string,
  change: Partial<MemberRow>,
): void {
  changeMember(hub, id, target, change);
  const payload = memberRecord(hub, id, target);
  hub.connections.tell(memberIDs(hub, id), "OnGroupMemberInfoChanged", payload);
}

/** Where an account has no name of the group's own it goes by the account's, which is another one now. */
export function tellGroupsOfName(hub: Hub, own: string): void {
  const given = ["", `@${hub.account(own)?.username}`];
  for (const id of joinedGroups(hub, own)) {
    if (!given.includes(memberOf(hub, id, own)?.nickname ?? "")) continue;
    changeMemberOpenly(hub, id, own, { nickname: givenNickname(hub, id, own) });
  }
}

function changeGroup(
  hub: Hub,
  own: string,
  id: string,
  change: Partial<GroupRow>,
  isTold = true,
): void {
  hub.store.put("group", id, "", { ...groupOf(hub, id), ...change });
  if (!isTold) return;
  const everyone = memberIDs(hub, id);
  const record = groupRecord(hub, id);
  // A new name is short, but everybody gets the whole record, with an announcement that may be long.
  const bytes = Buffer.byteLength(JSON.stringify(record));
  if (!hub.allowance.take(own, "groupChanges", bytes)) throw tooMuch();
  const { ownerUserID } = record;
  hub.connections.tell(everyone, "OnGroupInfoChanged", (userID) =>
    userID === ownerUserID ? groupRecord(hub, id, userID) : record,
  );
  for (const member of everyone) hub.connections.tellRow(member, groupPlace(id).id);
}

/** Who gives a group a new name and a new announcement at once tells of both. */
function infoNotices(change: { groupName?: string; notification?: string }): number[] {
  const types = [];
  if (change.groupName !== undefined) types.push(MessageType.GroupNameUpdated);
  if (change.notification !== undefined) types.push(MessageType.GroupAnnouncementUpdated);
  return types.length > 0 ? types : [MessageType.GroupInfoSet];
}
