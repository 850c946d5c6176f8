import { contactPage, contactPagination } from "../../../core/openim/friendRecords";
import {
  type GroupInfo,
  groupItems,
  parseGroup,
  parseGroupInfo,
  parseGroupMember,
} from "../../../core/openim/groupRecords";
import { readUnjoinedGroup } from "../../../core/openim/groupService";
import { GroupIdSchema } from "../../../core/social/groupMembers";
import {
  type GroupDetails,
  GroupDetailsSchema,
  type GroupPage,
  type GroupPageRequest,
} from "../../../core/social/groupRecords";
import type { AdapterCore } from "../state/AdapterCore";
import { groupRequest } from "../state/libraryRequest";
import { serviceAccess } from "../state/serviceRequest";

export async function getGroupDetails(core: AdapterCore, id: string): Promise<GroupDetails> {
  const groupId = GroupIdSchema.parse(id);
  const { generation, imUserId } = core.requireSession();
  // Asked for together: a call more in a row costs a bad line half a second.
  const [records, isJoined] = await Promise.all([
    groupRequest(core, "read", (sdk) => sdk.getSpecifiedGroupsInfo([groupId])).then(groupItems),
    groupRequest(core, "read", (sdk): Promise<unknown> => sdk.isJoinGroup(groupId)),
  ]);
  core.assertCurrent(generation);
  if (records.length !== 1) throw new Error("没有找到此群组，请刷新群组列表。");
  const info = parseGroupInfo(records[0], groupId);
  if (info.group.status === "dismissed") return toDetails(info, null);
  if (typeof isJoined !== "boolean") throw new Error("当前群成员身份尚未确认。");
  if (!isJoined) return toDetails(await readUnjoinedGroup(serviceAccess(core), groupId), null);

  const members = groupItems(
    await groupRequest(core, "read", (sdk) =>
      sdk.getSpecifiedGroupMembersInfo({ groupID: groupId, userIDList: [imUserId] }),
    ),
  );
  if (members.length !== 1) throw new Error("当前群成员身份尚未同步，请稍后重试。");
  const selfMember = parseGroupMember(members[0], groupId, { leadMs: core.serviceLeadMs });
  if (selfMember.userId !== imUserId) throw new Error("群成员不属于当前账号。");
  core.assertCurrent(generation);
  return toDetails(info, selfMember);
}

function toDetails(
  { group, ...settings }: GroupInfo,
  selfMember: GroupDetails["selfMember"],
): GroupDetails {
  return GroupDetailsSchema.parse({
    ...group,
    ...settings,
    membership: selfMember ? "joined" : "not-joined",
    selfMember,
  });
}

export async function listJoinedGroups(
  core: AdapterCore,
  request: GroupPageRequest,
): Promise<GroupPage> {
  const page = contactPagination(request);
  const groups = await groupRequest(core, "read", (sdk) => sdk.getJoinedGroupListPage(page));
  return contactPage(groupItems(groups), page, parseGroup);
}
