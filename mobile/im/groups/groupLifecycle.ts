import {
  confirmGroupCreation,
  type GroupCreation,
  groupCreation,
  readInitialGroupMembers,
} from "../../../core/openim/createdGroups";
import { groupItems } from "../../../core/openim/groupRecords";
import { GroupStatus, GroupType } from "../../../core/openim/library/values";
import { isWireRecord } from "../../../core/openim/wireChecks";
import type { CreateGroupInput } from "../../../core/social/createGroupInput";
import { GroupIdSchema } from "../../../core/social/groupMembers";
import type { GroupSummary } from "../../../core/social/groupRecords";
import type { AdapterCore } from "../state/AdapterCore";
import { groupRequest } from "../state/libraryRequest";
import { getGroupDetails } from "./groups";

/** Makes a group once, however often the same input is sent. */
export async function createGroup(
  core: AdapterCore,
  input: CreateGroupInput,
): Promise<GroupSummary> {
  const { generation } = core.requireSession();
  const creation = ownCreation(core, input);
  const existing = await readCreatedGroup(core, creation);
  core.assertCurrent(generation);
  if (existing) return existing;
  const raw = await groupRequest(core, "change", (sdk) =>
    sdk.createGroup({
      memberUserIDs: creation.input.memberUserIds,
      groupInfo: {
        groupID: creation.groupId,
        groupName: creation.input.name,
        groupType: GroupType.Group,
        ex: creation.ex,
      },
    }),
  );
  core.assertCurrent(generation);
  return confirmGroupCreation(raw, creation, "created");
}

export async function findCreatedGroup(
  core: AdapterCore,
  input: CreateGroupInput,
): Promise<GroupSummary | null> {
  return readCreatedGroup(core, ownCreation(core, input));
}

function ownCreation(core: AdapterCore, input: CreateGroupInput): GroupCreation {
  const { scope, imUserId } = core.requireSession();
  return groupCreation(input, scope.instanceId, imUserId);
}

async function readCreatedGroup(
  core: AdapterCore,
  creation: GroupCreation,
): Promise<GroupSummary | null> {
  const { generation } = core.requireSession();
  const { groupId } = creation;
  const records = groupItems(
    await groupRequest(core, "read", (sdk) => sdk.getSpecifiedGroupsInfo([groupId])),
  );
  core.assertCurrent(generation);
  if (records.length > 1) throw new Error("建群结果包含重复群组。");
  if (records.length === 0) return null;
  const group = confirmGroupCreation(records[0], creation, "existing");
  await readInitialGroupMembers(creation, (userIDList) => {
    core.assertCurrent(generation);
    return groupRequest(core, "read", (sdk) =>
      sdk.getSpecifiedGroupMembersInfo({ groupID: groupId, userIDList }),
    );
  });
  core.assertCurrent(generation);
  return group;
}

export async function quitGroup(core: AdapterCore, id: string): Promise<void> {
  const groupId = GroupIdSchema.parse(id);
  const { generation } = core.requireSession();
  const { membership, selfMember, status } = await getGroupDetails(core, groupId);
  core.assertCurrent(generation);
  const canQuit =
    membership === "joined" && selfMember && selfMember.role !== "owner" && status !== "dismissed";
  if (!canQuit) throw new Error("当前成员不能退出此群。");

  // Readings under way would show the group as it was before.
  core.groupRevision += 1;
  await groupRequest(core, "change", (sdk) => sdk.quitGroup(groupId));
  core.assertCurrent(generation);
  const isJoined = await groupRequest(core, "read", (sdk) => sdk.isJoinGroup(groupId));
  core.assertCurrent(generation);
  if (isJoined !== false) throw new Error("退出结果尚未同步，请刷新群组资料。");
}

export async function dismissGroup(core: AdapterCore, id: string): Promise<void> {
  const groupId = GroupIdSchema.parse(id);
  const { generation, imUserId } = core.requireSession();
  const details = await getGroupDetails(core, groupId);
  core.assertCurrent(generation);
  const canDismiss =
    details.membership === "joined" &&
    details.selfMember?.role === "owner" &&
    details.ownerUserId === imUserId &&
    details.status !== "dismissed";
  if (!canDismiss) throw new Error("只有当前群主可以解散此群。");

  core.groupRevision += 1;
  await groupRequest(core, "change", (sdk) => sdk.dismissGroup(groupId));
  core.assertCurrent(generation);
  const records = groupItems(
    await groupRequest(core, "read", (sdk) => sdk.getSpecifiedGroupsInfo([groupId])),
  );
  core.assertCurrent(generation);
  const [record] = records;
  const isDismissed =
    records.length === 1 &&
    isWireRecord(record) &&
    record.groupID === groupId &&
    record.status === GroupStatus.Dismissed;
  if (!isDismissed) throw new Error("解散结果尚未同步，请刷新群组资料。");
}
