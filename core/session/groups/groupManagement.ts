import type { z } from "zod";
import { CoreError, toCoreError } from "../../kernel/CoreError";
import { withDeadline } from "../../kernel/deadline";
import { type GroupOperationRequest, groupOperationMatches } from "../../social/groupAdmission";
import {
  type RequestJoinGroupInput,
  RequestJoinGroupInputSchema,
  type RespondGroupApplicationInput,
  RespondGroupApplicationInputSchema,
} from "../../social/groupApplicationRecords";
import { GroupIdSchema } from "../../social/groupMembers";
import {
  type InviteGroupMembersInput,
  InviteGroupMembersInputSchema,
  MAX_GROUP_MUTATION_RECEIPTS,
  type ReconcileGroupMutationInput,
  ReconcileGroupMutationInputSchema,
  type RemoveGroupMemberInput,
  RemoveGroupMemberInputSchema,
  type SetGroupMemberMuteInput,
  SetGroupMemberMuteInputSchema,
  type SetGroupMemberNicknameInput,
  SetGroupMemberNicknameInputSchema,
  type SetGroupMemberRoleInput,
  SetGroupMemberRoleInputSchema,
  type SetGroupMuteInput,
  SetGroupMuteInputSchema,
  type TransferGroupOwnerInput,
  TransferGroupOwnerInputSchema,
  type UpdateGroupInfoInput,
  UpdateGroupInfoInputSchema,
} from "../../social/groupOperationInputs";
import { type PersistedGroupJoin, PersistedGroupJoinSchema } from "../state/groupJoinJournal";
import type {
  GroupMutationCheck,
  GroupMutationReceipt,
  GroupMutationState,
} from "../state/groupReceipts";
import type { SessionCore } from "../state/SessionCore";
import { registerGroupChange } from "./groupChange";
import { removeGroupJoin } from "./groupJoins";
import {
  assertGroupExitUnlocked,
  assertGroupManagementUnlocked,
  assertNoGroupChange,
} from "./groupLocks";
import { invalidateGroups } from "./groupMembership";
import { attemptGroupMutation, type GroupMutationCaller, readGroup } from "./groupMutationAttempt";
import { groupInput } from "./groupRecordChecks";

type InputSchema<Input> = z.ZodType<Input, z.ZodTypeDef, unknown>;
type Operation<Input> = (core: SessionCore, input: Input) => Promise<void>;

function operation<Kind extends GroupOperationRequest["kind"]>(
  kind: Kind,
  schema: InputSchema<Extract<GroupOperationRequest, { kind: Kind }>["input"]>,
): Operation<Extract<GroupOperationRequest, { kind: Kind }>["input"]> {
  return async (core, input) =>
    manageGroup(core, { kind, input: groupInput(schema, input) } as GroupOperationRequest);
}

export const updateGroupInfo: Operation<UpdateGroupInfoInput> = operation(
  "update-info",
  UpdateGroupInfoInputSchema,
);
export const inviteGroupMembers: Operation<InviteGroupMembersInput> = operation(
  "invite",
  InviteGroupMembersInputSchema,
);
export const removeGroupMember: Operation<RemoveGroupMemberInput> = operation(
  "remove-member",
  RemoveGroupMemberInputSchema,
);
export const setGroupMemberMute: Operation<SetGroupMemberMuteInput> = operation(
  "member-mute",
  SetGroupMemberMuteInputSchema,
);
export const setGroupMute: Operation<SetGroupMuteInput> = operation(
  "group-mute",
  SetGroupMuteInputSchema,
);
export const setGroupMemberRole: Operation<SetGroupMemberRoleInput> = operation(
  "member-role",
  SetGroupMemberRoleInputSchema,
);
export const setGroupMemberNickname: Operation<SetGroupMemberNicknameInput> = operation(
  "member-nickname",
  SetGroupMemberNicknameInputSchema,
);
export const respondGroupApplication: Operation<RespondGroupApplicationInput> = operation(
  "respond-application",
  RespondGroupApplicationInputSchema,
);

export async function transferGroupOwner(
  core: SessionCore,
  given: TransferGroupOwnerInput,
  signal?: AbortSignal,
): Promise<void> {
  const input = groupInput(TransferGroupOwnerInputSchema, given);
  return manageGroup(core, { kind: "transfer-owner", input }, { signal });
}

export async function requestJoinGroup(
  core: SessionCore,
  given: RequestJoinGroupInput,
  isWanted?: () => boolean,
): Promise<void> {
  const input = groupInput(RequestJoinGroupInputSchema, given);
  return manageGroup(core, { kind: "join", input }, { isWanted });
}

/**
 * Changes a group under an operation id that the caller chose once. Called again with the same id it
 * joins the running attempt or checks the outcome of the earlier one; it never submits twice.
 */
async function manageGroup(
  core: SessionCore,
  request: GroupOperationRequest,
  caller: GroupMutationCaller = {},
): Promise<void> {
  if (caller.signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "操作已取消。");
  const lease = core.requireReady();
  const { groupId, clientOperationId } = request.input;
  const { connection } = core;
  assertSupported(core, request);
  assertGroupExitUnlocked(core, lease, groupId);
  if (connection.groupExitReceipts.has(clientOperationId)) {
    throw refused("操作标识已用于退出或解散，请保留原请求检查结果。");
  }
  assertAdmissionSupported(core, request);

  const identity = JSON.stringify(request);
  const earlier = connection.groupMutationReceipts.get(clientOperationId);
  if (earlier) return repeat(core, earlier, identity, caller);
  assertGroupManagementUnlocked(core, lease, groupId);
  assertNoGroupChange(core, groupId);
  const receipts = connection.groupMutationReceipts.size + connection.groupExitReceipts.size;
  if (receipts >= MAX_GROUP_MUTATION_RECEIPTS) {
    throw refused("本次登录的群管理操作记录已满，请重新登录后继续。");
  }

  const receipt: GroupMutationReceipt = {
    lease,
    request,
    identity,
    state: "pending",
    submitted: false,
    timing: { startedAtMs: Date.now() },
  };
  connection.groupMutationReceipts.set(clientOperationId, receipt);
  connection.groupMutationHeads.set(groupId, clientOperationId);
  const task = attemptGroupMutation(core, receipt, caller);
  receipt.task = task;
  registerGroupChange(core, groupId, { lease, identity: `management:${clientOperationId}`, task });
  try {
    await waitForAttempt(core, receipt, caller);
  } catch (failure) {
    const error = toCoreError(failure);
    if (error.code !== "REQUEST_TIMEOUT") throw error;
    throw new CoreError(
      "REQUEST_TIMEOUT",
      "管理请求等待超时，结果尚未确认；请检查原操作，勿重复修改。",
    );
  }
}

function assertSupported(core: SessionCore, { kind, input }: GroupOperationRequest): void {
  const changesAvatar = kind === "update-info" && input.avatar !== undefined;
  if (changesAvatar && !core.connection.groupAvatarSupported) {
    throw refused("当前服务器尚未启用群头像。");
  }
}

function assertAdmissionSupported(core: SessionCore, { kind, input }: GroupOperationRequest): void {
  const isAdmission =
    kind === "join" ||
    kind === "respond-application" ||
    (kind === "update-info" && input.joinRule !== undefined);
  if (isAdmission && !core.connection.admissionSupported) {
    throw refused("当前服务器尚未启用安全入群申请，请联系服务器管理员。");
  }
}

async function repeat(
  core: SessionCore,
  earlier: GroupMutationReceipt,
  identity: string,
  caller: GroupMutationCaller,
): Promise<void> {
  if (earlier.identity !== identity) {
    throw refused("操作标识已用于其他管理意图，请保留原请求检查结果。");
  }
  if (earlier.state === "pending" && earlier.task) return waitForAttempt(core, earlier, caller);
  const { groupId, clientOperationId } = earlier.request.input;
  const { state } = await reconcileGroupMutation(core, { groupId, clientOperationId });
  if (state === "confirmed") return;
  throw refused("原操作已提交，当前状态仍未符合原意图；检查后请以新操作明确后续意图。");
}

/** The attempt goes on when this wait ends early, and the group stays locked until it settles. */
function waitForAttempt(
  core: SessionCore,
  { lease, task }: GroupMutationReceipt,
  { signal }: GroupMutationCaller,
): Promise<void> {
  return core.run(lease, () =>
    signal ? withDeadline(() => task, { signal, timeoutMs: core.timeoutMs }) : task,
  );
}

/** Reads the group to see whether an earlier operation took effect. */
export async function reconcileGroupMutation(
  core: SessionCore,
  given: ReconcileGroupMutationInput,
): Promise<GroupMutationCheck> {
  const lease = core.requireReady();
  const { groupId, clientOperationId } = groupInput(ReconcileGroupMutationInputSchema, given);
  const { groupMutationReceipts, groupJoins } = core.connection;
  const receipt = groupMutationReceipts.get(clientOperationId);
  if (receipt?.lease !== lease || receipt.request.input.groupId !== groupId) {
    throw refused("此管理操作不属于当前账号与群组。");
  }
  const reading = await readGroup(core, receipt);
  core.scope.assertCurrent(lease);
  if (groupMutationReceipts.get(clientOperationId) !== receipt) {
    throw refused("原管理操作已变化，请重新核对。");
  }
  const { request, timing } = receipt;
  const verdict = groupOperationMatches(request, reading, timing);
  const settled = verdict.matches ? "confirmed" : "unconfirmed";
  const state = receipt.state === "pending" ? "pending" : settled;
  if (state === "confirmed" && groupJoins.has(clientOperationId)) {
    receipt.state = "pending";
    await leaveJournal(core, receipt);
  }
  if (state !== "pending") {
    const nicknameShows = request.kind === "member-nickname" && receipt.state !== state;
    receipt.state = state;
    if (nicknameShows && state === "confirmed") invalidateGroups(core, lease);
  }
  const { details, members, application } = reading;
  return {
    state,
    clientOperationId,
    details,
    members,
    ...(application !== undefined && { application }),
    ...(verdict.expired && { expired: true }),
    ...(verdict.admissionOutcome && { admissionOutcome: verdict.admissionOutcome }),
  };
}

async function leaveJournal(core: SessionCore, receipt: GroupMutationReceipt): Promise<void> {
  try {
    await removeGroupJoin(core, receipt);
    core.scope.assertCurrent(receipt.lease);
  } catch (failure) {
    if (core.scope.isCurrent(receipt.lease)) receipt.state = "uncertain";
    throw failure;
  }
}

export function getGroupMutationState(core: SessionCore, given: string): GroupMutationState {
  const groupId = groupInput(GroupIdSchema, given);
  const { groupMutationHeads, groupMutationReceipts } = core.connection;
  const clientOperationId = groupMutationHeads.get(groupId) ?? "";
  const receipt = groupMutationReceipts.get(clientOperationId);
  if (!receipt || receipt.lease !== core.lease) return { state: "idle" };
  return { state: receipt.state, clientOperationId, kind: receipt.request.kind };
}

export function getPendingGroupJoins(core: SessionCore): PersistedGroupJoin[] {
  if (!core.lease) return [];
  const joins = [...core.connection.groupJoins.values()];
  return joins.map((record) => PersistedGroupJoinSchema.parse(record));
}

/** Lets go of a join that did not take effect, so that the user may send a new one. */
export async function forgetGroupJoin(
  core: SessionCore,
  group: string,
  operationId: string,
): Promise<void> {
  const lease = core.requireReady();
  const { groupId, clientOperationId } = groupInput(ReconcileGroupMutationInputSchema, {
    groupId: group,
    clientOperationId: operationId,
  });
  const { groupMutationHeads, groupMutationReceipts, pendingGroupMutations } = core.connection;
  const receipt = groupMutationReceipts.get(clientOperationId);
  if (
    receipt?.lease !== lease ||
    receipt.request.kind !== "join" ||
    receipt.request.input.groupId !== groupId ||
    receipt.state !== "unconfirmed" ||
    pendingGroupMutations.has(groupId)
  ) {
    throw refused("请先检查原入群操作，未确认前不能继续编辑。");
  }
  receipt.state = "pending";
  await leaveJournal(core, receipt);
  groupMutationReceipts.delete(clientOperationId);
  if (groupMutationHeads.get(groupId) === clientOperationId) groupMutationHeads.delete(groupId);
  core.publish();
}

function refused(message: string): CoreError {
  return new CoreError("INVALID_GROUP", message);
}
