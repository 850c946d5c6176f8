import { z } from "zod";
import type { OpenImGroup } from "../../core/openim/library/records";
import { GroupMemberFilter, GroupMemberRole, GroupType } from "../../core/openim/library/values";
import type { Hub } from "../Hub";
import { type CallTable, groupID, page, pageFields, text, userIDs } from "./callTable";
import {
  assertMember,
  groupOf,
  matchesNickname,
  memberIDs,
  memberOf,
  memberRecord,
  readableMembers,
} from "./groupMembers";

/** What the group was made with may be long, and only its owner's app reads it: others, and lists, do without. */
export function groupRecord(hub: Hub, id: string, reader?: string): OpenImGroup {
  const group = groupOf(hub, id);
  return {
    groupID: id,
    groupName: group.groupName,
    notification: group.notification,
    introduction: "",
    ownerUserID: group.ownerUserID,
    creatorUserID: group.ownerUserID,
    memberCount: memberIDs(hub, id).length,
    createTime: group.createTime,
    groupType: GroupType.Group,
    status: group.status,
    ex: reader === group.ownerUserID ? group.ex : "",
    faceURL: group.faceURL,
    needVerification: group.needVerification,
    applyMemberFriend: group.applyMemberFriend,
    lookMemberInfo: group.lookMemberInfo,
  };
}

/** Anybody may look at a group. */
export function shownGroups(hub: Hub, own: string, ids: readonly string[]): OpenImGroup[] {
  return [...new Set(ids)]
    .filter((id) => hub.tables.group.get(id))
    .map((id) => groupRecord(hub, id, own));
}

export function joinedGroups(hub: Hub, own: string): string[] {
  return [...hub.tables.member.firstsOf(own)].filter((id) => memberOf(hub, id, own));
}

const members = z.object({ groupID, userIDList: userIDs });

export const groupReadCalls: CallTable<
  | "getSpecifiedGroupsInfo"
  | "getJoinedGroupListPage"
  | "isJoinGroup"
  | "getSpecifiedGroupMembersInfo"
  | "getUsersInGroup"
  | "getGroupMemberList"
  | "searchGroupMembers"
> = {
  getSpecifiedGroupsInfo: {
    argument: z.array(groupID).max(100),
    run: (hub, { userID: own }, ids) => shownGroups(hub, own, ids),
  },
  getJoinedGroupListPage: {
    argument: page,
    run: (hub, { userID: own }, { offset, count }) =>
      joinedGroups(hub, own)
        .slice(offset, offset + count)
        .map((id) => groupRecord(hub, id)),
  },
  isJoinGroup: {
    argument: groupID,
    run: (hub, { userID: own }, id) => memberOf(hub, id, own) !== undefined,
  },
  getSpecifiedGroupMembersInfo: {
    argument: members,
    run(hub, { userID: own }, { groupID: id, userIDList }) {
      assertMember(hub, id, own);
      return present(hub, id, userIDList).map((userID) => memberRecord(hub, id, userID));
    },
  },
  getUsersInGroup: {
    argument: members,
    run(hub, { userID: own }, { groupID: id, userIDList }) {
      assertMember(hub, id, own);
      return present(hub, id, userIDList);
    },
  },
  getGroupMemberList: {
    argument: z.object({ ...pageFields, groupID, filter: z.number().int() }),
    run(hub, { userID: own }, { groupID: id, filter, offset, count }) {
      const isManagersOnly = filter === GroupMemberFilter.AdminAndOwner;
      return readableMembers(hub, id, own)
        .filter(({ roleLevel }) => !isManagersOnly || roleLevel > GroupMemberRole.Normal)
        .slice(offset, offset + count);
    },
  },
  searchGroupMembers: {
    argument: z.object({
      ...pageFields,
      groupID,
      keywordList: z.array(text(256)).min(1).max(10),
      isSearchUserID: z.boolean(),
      isSearchMemberNickname: z.boolean(),
    }),
    run(hub, { userID: own }, request) {
      const { groupID: id, keywordList, offset, count } = request;
      return readableMembers(hub, id, own)
        .filter((member) =>
          keywordList.some(
            (keyword) =>
              (request.isSearchMemberNickname && matchesNickname(member, keyword)) ||
              (request.isSearchUserID && member.userID.includes(keyword)),
          ),
        )
        .slice(offset, offset + count);
    },
  },
};

function present(hub: Hub, id: string, userIDList: readonly string[]): string[] {
  return [...new Set(userIDList)].filter((userID) => memberOf(hub, id, userID));
}
