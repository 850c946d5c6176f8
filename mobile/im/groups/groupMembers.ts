import {
  groupItems,
  groupPresence,
  groupPresentUserIds,
  parseGroupMember,
} from "../../../core/openim/groupRecords";
import { GroupMemberFilter } from "../../../core/openim/library/values";
import {
  groupMemberPageExceedsDirectoryScope,
  groupMemberPagination,
  matchesGroupMemberFilter,
  matchesGroupMemberQuery,
} from "../../../core/social/groupMemberPages";
import {
  type GroupMemberLookupRequest,
  GroupMemberLookupRequestSchema,
  type GroupMemberPage,
  type GroupMemberPresence,
  type GroupMembersRequest,
  GroupMembersRequestSchema,
} from "../../../core/social/groupMembers";
import { canReadGroupMembers } from "../../../core/social/groupPermissions";
import { GroupReadRaceError } from "../../../core/social/groupReadRaces";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { readServerGroupMemberSearch } from "../../../core/social/workflows/serverMemberSearch";
import type { AdapterCore } from "../state/AdapterCore";
import { groupRequest } from "../state/libraryRequest";
import { serviceAccess } from "../state/serviceRequest";
import { getGroupDetails } from "./groups";

/** Larger groups are not complete on the device, so that a search there would miss people. */
const MAX_LOCAL_SEARCH = 1000;

type SelfMember = NonNullable<GroupDetails["selfMember"]>;

export async function listGroupMembers(
  core: AdapterCore,
  input: GroupMembersRequest,
): Promise<GroupMemberPage> {
  const request = GroupMembersRequestSchema.parse(input);
  const { groupId, limit, filter, query } = request;
  const { generation, scope } = core.requireSession();
  const revision = core.groupRevision;
  const details = await getGroupDetails(core, groupId);
  core.assertCurrent(generation);
  const self = readableSelf(details);
  if (!self) throw new Error("当前不能查看此群的成员列表。");
  assertUnchanged(core, revision);
  if (groupMemberPageExceedsDirectoryScope(request, details)) throw new GroupReadRaceError();

  const { capabilities } = serviceAccess(core).request;
  const onServer = !!query && capabilities?.groupMemberSearchProtocol === 1;
  if (query && !onServer && details.memberCount > MAX_LOCAL_SEARCH) {
    throw new Error("当前服务器需要升级后才能完整搜索大群成员。");
  }
  const pagination = groupMemberPagination(
    request,
    scope.scopeKey,
    { groupCreatedAtMs: details.createdAtMs, selfJoinedAtMs: self.joinedAtMs },
    onServer ? "server" : "sdk",
  );
  const records = onServer
    ? await searchOnServer(core, request, pagination.params)
    : await readFromLibrary(core, request, pagination.params);
  core.assertCurrent(generation);
  if (records.length > limit) throw new Error("群成员分页结果无效。");
  const reading = { query, leadMs: core.serviceLeadMs };
  const items = records.map((raw) => parseGroupMember(raw, groupId, reading));
  const isAsked =
    new Set(items.map((member) => member.userId)).size === items.length &&
    items.every(
      (member) =>
        matchesGroupMemberFilter(member, filter) && matchesGroupMemberQuery(member, query),
    );
  if (!isAsked) throw new Error("群成员不属于当前筛选范围，请重新加载。");

  // Read once more: the page must belong to the group, and to the rights, that it was asked for.
  const latest = await getGroupDetails(core, groupId);
  core.assertCurrent(generation);
  const isSame =
    latest.createdAtMs === details.createdAtMs &&
    readableSelf(latest)?.joinedAtMs === self.joinedAtMs &&
    !groupMemberPageExceedsDirectoryScope(request, latest);
  assertUnchanged(core, revision);
  if (!isSame) throw new GroupReadRaceError();
  const nextCursor = pagination.nextCursor(items.length);
  return { items, ...(nextCursor !== undefined && { nextCursor }) };
}

function readableSelf(details: GroupDetails): SelfMember | null {
  return canReadGroupMembers(details) ? details.selfMember : null;
}

export function assertUnchanged(core: AdapterCore, revision: number): void {
  if (core.groupRevision !== revision) throw new GroupReadRaceError();
}

interface PageParams {
  offset: number;
  count: number;
}

async function readFromLibrary(
  core: AdapterCore,
  { groupId, filter, query }: GroupMembersRequest,
  page: PageParams,
): Promise<unknown[]> {
  const members = await groupRequest(core, "read", (sdk) =>
    query
      ? sdk.searchGroupMembers({
          groupID: groupId,
          keywordList: [query],
          isSearchUserID: false,
          isSearchMemberNickname: true,
          ...page,
        })
      : sdk.getGroupMemberList({
          groupID: groupId,
          filter:
            filter === "administrators" ? GroupMemberFilter.AdminAndOwner : GroupMemberFilter.All,
          ...page,
        }),
  );
  return groupItems(members);
}

function searchOnServer(
  core: AdapterCore,
  { groupId, query = "", limit }: GroupMembersRequest,
  { offset }: PageParams,
): Promise<readonly unknown[]> {
  return readServerGroupMemberSearch({
    ...serviceAccess(core),
    groupId,
    query,
    offset,
    limit,
    operationId: core.device.randomUuid(),
  });
}

export async function lookupGroupMembers(
  core: AdapterCore,
  input: GroupMemberLookupRequest,
): Promise<GroupMemberPresence[]> {
  const { groupId, userIds } = GroupMemberLookupRequestSchema.parse(input);
  const { generation } = core.requireSession();
  const revision = core.groupRevision;
  const details = await getGroupDetails(core, groupId);
  core.assertCurrent(generation);
  if (details.membership !== "joined" || details.status === "dismissed") {
    throw new Error("当前账号已不在此群，无法查询成员。");
  }
  const present = groupPresentUserIds(
    await groupRequest(core, "read", (sdk) =>
      sdk.getUsersInGroup({ groupID: groupId, userIDList: userIds }),
    ),
    userIds,
  );
  core.assertCurrent(generation);
  const members =
    present.length === 0
      ? []
      : await groupRequest(core, "read", (sdk) =>
          sdk.getSpecifiedGroupMembersInfo({ groupID: groupId, userIDList: present }),
        );
  core.assertCurrent(generation);
  assertUnchanged(core, revision);
  return groupPresence(members, present, userIds, groupId, core.serviceLeadMs);
}

/** What a change of the group is judged by. People are looked up while the account may see them. */
export async function readGroupWithMembers(
  core: AdapterCore,
  groupId: string,
  userIds: string[],
): Promise<{ details: GroupDetails; members: GroupMemberPresence[] }> {
  const { generation } = core.requireSession();
  const revision = core.groupRevision;
  const details = await getGroupDetails(core, groupId);
  core.assertCurrent(generation);
  const canLookup = details.membership === "joined" && details.status !== "dismissed";
  const members =
    userIds.length > 0 && canLookup ? await lookupGroupMembers(core, { groupId, userIds }) : [];
  core.assertCurrent(generation);
  assertUnchanged(core, revision);
  return { details, members };
}
