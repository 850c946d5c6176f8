import { openImGroupInfoPatch } from "../../../core/openim/groupRecords";
import { muteGroupMemberPermanently } from "../../../core/openim/groupService";
import type { OpenImLibrary } from "../../../core/openim/library/library";
import { GroupMemberRole } from "../../../core/openim/library/values";
import type { GroupOperationReading } from "../../../core/social/groupAdmission";
import type { GroupMemberPresence } from "../../../core/social/groupMembers";
import { type GroupMutationTiming, muteEnd } from "../../../core/social/groupMutationMatching";
import {
  type GroupManagementRequest,
  groupMutationTargetIds,
  InviteGroupMembersInputSchema,
  RemoveGroupMemberInputSchema,
  SetGroupMemberMuteInputSchema,
  SetGroupMemberNicknameInputSchema,
  SetGroupMemberRoleInputSchema,
  SetGroupMuteInputSchema,
  TransferGroupOwnerInputSchema,
  UpdateGroupInfoInputSchema,
} from "../../../core/social/groupOperationInputs";
import { groupManagementAllowed } from "../../../core/social/groupPermissions";
import { readSettled, waitForGroupMutationConfirmation } from "../../../core/social/groupReadRaces";
import type { AdapterCore } from "../state/AdapterCore";
import { groupRequest } from "../state/libraryRequest";
import { serviceAccess } from "../state/serviceRequest";
import { CONFIRMATION_TIMEOUT_MS } from "./groupAdmission";
import { readGroupWithMembers } from "./groupMembers";

const SCHEMAS = {
  "update-info": UpdateGroupInfoInputSchema,
  invite: InviteGroupMembersInputSchema,
  "remove-member": RemoveGroupMemberInputSchema,
  "member-mute": SetGroupMemberMuteInputSchema,
  "group-mute": SetGroupMuteInputSchema,
  "member-role": SetGroupMemberRoleInputSchema,
  "member-nickname": SetGroupMemberNicknameInputSchema,
  "transfer-owner": TransferGroupOwnerInputSchema,
} as const;

/** Changes a group: reads it, checks the rules, acts once, and resolves when the change can be read back. */
export async function manageGroup(core: AdapterCore, value: GroupManagementRequest): Promise<void> {
  const input = SCHEMAS[value.kind].parse(value.input);
  const request = { kind: value.kind, input } as GroupManagementRequest;
  const { generation } = core.requireSession();
  assertSupported(core, request);

  const read = () => readGroupWithMembers(core, input.groupId, groupMutationTargetIds(request));
  const before = await readSettled(read);
  assertAllowed(core, request, before);

  const timing: GroupMutationTiming = {
    startedAtMs: core.now(),
    earlierMuteEndMs: muteEnd(request, before.members),
  };
  try {
    await act(core, request, before.members);
  } finally {
    timing.settledAtMs = core.now();
  }
  core.assertCurrent(generation);
  await waitForGroupMutationConfirmation(request, timing, {
    read,
    signal: core.groupConfirmationAbort.signal,
    timeoutMs: CONFIRMATION_TIMEOUT_MS,
    assertCurrent: () => core.assertCurrent(generation),
  });
}

function assertSupported(core: AdapterCore, request: GroupManagementRequest): void {
  if (request.kind !== "update-info") return;
  const capabilities = core.admissionSession?.capabilities;
  const { joinRule, avatar } = request.input;
  if (joinRule !== undefined && capabilities?.groupAdmissionProtocol !== 1) {
    throw new Error("当前服务器尚未启用安全入群申请。");
  }
  const hasAvatars =
    capabilities?.groupAvatarProtocol === 1 && capabilities.groupMediaProtocol === 1;
  if (avatar !== undefined && !hasAvatars) throw new Error("当前服务器尚未启用群头像。");
}

function assertAllowed(
  core: AdapterCore,
  request: GroupManagementRequest,
  { details, members }: GroupOperationReading,
): void {
  if (!groupManagementAllowed(request, details, members)) {
    throw new Error("当前群状态、权限或成员身份已变化，请重新检查。");
  }
  const avatar = request.kind === "update-info" ? request.input.avatar : undefined;
  const isOwn =
    !avatar ||
    (avatar.instanceId === core.scope?.instanceId &&
      avatar.groupCreatedAtMs === details.createdAtMs);
  if (!isOwn) throw new Error("群头像不属于当前服务器或群组代次。");
}

async function act(
  core: AdapterCore,
  request: GroupManagementRequest,
  members: readonly GroupMemberPresence[],
): Promise<void> {
  const { groupId, clientOperationId } = request.input;
  if (request.kind === "member-mute" && request.input.mutedSeconds === "permanent") {
    const { userId } = request.input;
    await muteGroupMemberPermanently(serviceAccess(core), groupId, userId, clientOperationId);
    return;
  }
  const missing = members.flatMap((entry) => (entry.state === "not-member" ? [entry.userId] : []));
  if (request.kind === "invite" && missing.length === 0) return;
  await groupRequest(core, "change", (sdk) => callLibrary(sdk, request, missing));
}

/** The service keeps the operation id, so that the outcome can be told apart from another one's. */
function callLibrary(
  sdk: OpenImLibrary,
  request: GroupManagementRequest,
  missing: string[],
): Promise<unknown> {
  const { groupId: groupID, clientOperationId: operationId } = request.input;
  switch (request.kind) {
    case "update-info":
      return sdk.setGroupInfo(openImGroupInfoPatch(request.input), operationId);
    case "invite": {
      const { reason = "" } = request.input;
      return sdk.inviteUserToGroup({ groupID, userIDList: missing, reason }, operationId);
    }
    case "remove-member": {
      const { userId, reason = "" } = request.input;
      return sdk.kickGroupMember({ groupID, userIDList: [userId], reason }, operationId);
    }
    case "member-mute": {
      const { userId: userID, mutedSeconds } = request.input;
      return sdk.changeGroupMemberMute(
        { groupID, userID, mutedSeconds: Number(mutedSeconds) },
        operationId,
      );
    }
    case "group-mute":
      return sdk.changeGroupMute({ groupID, isMute: request.input.muted }, operationId);
    case "member-role": {
      const { userId: userID, role } = request.input;
      const roleLevel = role === "admin" ? GroupMemberRole.Admin : GroupMemberRole.Normal;
      return sdk.setGroupMemberInfo({ groupID, userID, roleLevel }, operationId);
    }
    case "member-nickname": {
      const { userId: userID, nickname } = request.input;
      return sdk.setGroupMemberInfo({ groupID, userID, nickname }, operationId);
    }
    case "transfer-owner":
      return sdk.transferGroupOwner({ groupID, newOwnerUserID: request.input.userId }, operationId);
  }
}
