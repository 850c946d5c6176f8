import { CoreError, toCoreError, toldRefusal } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import {
  type GroupOperationReading,
  type GroupOperationRequest,
  groupOperationAllowed,
  groupOperationMatches,
  groupOperationTargetIds,
  isBoundGroupSettingsSwitch,
} from "../../social/groupAdmission";
import { muteEnd } from "../../social/groupMutationMatching";
import { readSettled, waitForGroupMutationConfirmation } from "../../social/groupReadRaces";
import { MAX_PENDING_GROUP_JOINS, PersistedGroupJoinSchema } from "../state/groupJoinJournal";
import type { GroupMutationReceipt } from "../state/groupReceipts";
import type { ImClient } from "../state/ImClient";
import type { SessionCore } from "../state/SessionCore";
import { removeGroupJoin } from "./groupJoins";
import { invalidateGroups } from "./groupMembership";
import {
  assertGroupRevision,
  getGroupApplication,
  getGroupDetails,
  lookupGroupMembers,
} from "./groupReads";

const CONFIRMATION_MS = 2000;

export interface GroupMutationCaller {
  readonly signal?: AbortSignal | undefined;
  /** Given for a direct join: false as soon as the user has changed their mind. */
  readonly isWanted?: (() => boolean) | undefined;
}

/** One attempt at a group operation, from the reading that allows it to the one that confirms it. */
export async function attemptGroupMutation(
  core: SessionCore,
  receipt: GroupMutationReceipt,
  caller: GroupMutationCaller,
): Promise<void> {
  const { lease, request, timing } = receipt;
  try {
    await null;
    core.assertReady(lease);
    if (await submit(core, receipt, caller)) {
      const reading = await readGroup(core, receipt);
      if (!groupOperationMatches(request, reading, timing).matches) {
        throw new CoreError("IM_FAILURE", "群管理结果尚未确认，请检查当前群资料与成员状态。");
      }
      await removeGroupJoin(core, receipt);
      core.scope.assertCurrent(lease);
    }
    receipt.state = "confirmed";
    invalidateGroups(core, lease);
  } catch (failure) {
    throw await settleFailure(core, receipt, toCoreError(failure));
  }
}

/** Submits the operation when the group allows it; false when the change is in place already. */
async function submit(
  core: SessionCore,
  receipt: GroupMutationReceipt,
  { signal, isWanted }: GroupMutationCaller,
): Promise<boolean> {
  const { lease, request, timing } = receipt;
  const reading = await readAllowed(core, receipt, isWanted);
  const { groupsRevision } = core.current;
  const isSwitch = isBoundGroupSettingsSwitch(request);
  if (isSwitch && groupOperationMatches(request, reading, timing).matches) return false;
  const { details } = reading;
  const avatar = request.kind === "update-info" ? request.input.avatar : undefined;
  if (
    avatar &&
    (avatar.instanceId !== lease.scope.instanceId ||
      avatar.groupCreatedAtMs !== details.createdAtMs)
  ) {
    throw refused("群头像不属于当前服务器或群组代次。");
  }
  core.assertReady(lease);
  if (signal?.aborted) throw cancelled();
  timing.startedAtMs = Date.now();
  timing.earlierMuteEndMs = muteEnd(request, reading.members);
  await saveGroupJoin(core, receipt, details.name);
  // The reading that showed an open group must be the latest news of it.
  if (isWanted && core.current.groupsRevision !== groupsRevision) {
    await readAllowed(core, receipt, isWanted);
  }
  core.assertReady(lease);
  assertWanted(isWanted);

  receipt.submitted = true;
  let result: unknown;
  try {
    result = await dispatchGroupManagement(core.im, request);
  } catch (failure) {
    if (toldRefusal(failure)) receipt.submitted = false;
    throw failure;
  } finally {
    timing.settledAtMs = Date.now();
  }
  core.scope.assertCurrent(lease);
  if (result !== undefined) {
    throw new CoreError("INVALID_RESPONSE", "群管理操作的确认格式不正确。");
  }
  return true;
}

/** The group as it is now, when it allows the operation. An event of any group that cuts in is no reason to refuse. */
async function readAllowed(
  core: SessionCore,
  { lease, request }: GroupMutationReceipt,
  isWanted: GroupMutationCaller["isWanted"],
): Promise<GroupOperationReading> {
  const reading = await readSettled(() => observeGroupMutation(core, lease, request));
  assertWanted(isWanted);
  if (!groupOperationAllowed(request, reading)) {
    throw refused("当前身份、群规则或申请代次已变化，不能执行此操作。");
  }
  if (isWanted && reading.details.joinRule !== "direct") {
    throw new CoreError("GROUP_JOIN_RULE_CHANGED", "群资料已变化，请先查看后再继续。");
  }
  return reading;
}

/** A join is written down first, so that it is found again when its outcome was not seen. */
async function saveGroupJoin(
  core: SessionCore,
  { lease, request, timing }: GroupMutationReceipt,
  groupName: string,
): Promise<void> {
  const journal = core.options.groupJoinJournal;
  if (request.kind !== "join" || !journal) return;
  const record = PersistedGroupJoinSchema.parse({
    version: 1,
    scopeKey: lease.scope.scopeKey,
    applicantUserId: core.ownOpenImUserId,
    request: request.input,
    groupName,
    startedAtMs: timing.startedAtMs,
  });
  const { groupJoins } = core.connection;
  await core.groupJoinQueue.run(async () => {
    core.scope.assertCurrent(lease);
    if (groupJoins.size >= MAX_PENDING_GROUP_JOINS) {
      throw refused("待核对的入群申请已满，请先检查原操作。");
    }
    await journal.save(lease.scope, record);
    core.scope.assertCurrent(lease);
    groupJoins.set(record.request.clientOperationId, record);
  });
}

/** Says in the receipt whether the operation may have taken effect, and gives the failure to tell. */
async function settleFailure(
  core: SessionCore,
  receipt: GroupMutationReceipt,
  error: CoreError,
): Promise<CoreError> {
  const { lease, request } = receipt;
  if (!core.scope.isCurrent(lease)) return error;
  const { connection } = core;
  if (isPermanentMuteRefusal(request, error)) connection.permanentMemberMuteAllowed = false;
  const { clientOperationId } = request.input;
  let outcome = error;
  if (!receipt.submitted && connection.groupJoins.has(clientOperationId)) {
    try {
      await removeGroupJoin(core, receipt);
      core.scope.assertCurrent(lease);
    } catch (failure) {
      outcome = toCoreError(failure);
    }
  }
  if (core.scope.isCurrent(lease)) {
    const mayHaveHappened = receipt.submitted || connection.groupJoins.has(clientOperationId);
    receipt.state = mayHaveHappened ? "uncertain" : "unconfirmed";
  }
  return outcome;
}

function isPermanentMuteRefusal(
  { kind, input }: GroupOperationRequest,
  { status, serverCode }: CoreError,
): boolean {
  if (kind !== "member-mute" || input.mutedSeconds !== "permanent") return false;
  return (
    (status === 404 && serverCode === "PERMANENT_MUTE_UNAVAILABLE") ||
    (status === 403 && serverCode === "PERMANENT_MUTE_DISABLED")
  );
}

/** The group as it is now; when the group changed during the reading, it is read again. */
export function readGroup(
  core: SessionCore,
  { lease, request, timing }: GroupMutationReceipt,
): Promise<GroupOperationReading> {
  return waitForGroupMutationConfirmation(request, timing, {
    read: () => observeGroupMutation(core, lease, request),
    signal: lease.signal,
    timeoutMs: CONFIRMATION_MS,
    assertCurrent: () => core.assertReady(lease),
    waitForMatch: false,
  });
}

async function observeGroupMutation(
  core: SessionCore,
  lease: SessionLease,
  request: GroupOperationRequest,
): Promise<GroupOperationReading> {
  const { groupsRevision } = core.current;
  const { groupId } = request.input;
  const applicantUserId = applicantOf(core, request);
  // Read side by side: the longer a reading takes, the more often a change cuts through it.
  const [group, application] = await Promise.all([
    readWithMembers(core, groupId, groupOperationTargetIds(request)),
    applicantUserId === undefined
      ? undefined
      : getGroupApplication(core, { groupId, applicantUserId }).catch((failure) => {
          // Refused to whoever no longer manages the group. That must not keep the group locked.
          if (toCoreError(failure).code === "INVALID_GROUP") return null;
          throw failure;
        }),
  ]);
  assertGroupRevision(core, lease, groupsRevision);
  return {
    ...group,
    actorUserId: core.ownOpenImUserId,
    instanceId: lease.scope.instanceId,
    ...(application !== undefined && { application }),
  };
}

async function readWithMembers(core: SessionCore, groupId: string, userIds: string[]) {
  const details = await getGroupDetails(core, groupId);
  const readsMembers =
    userIds.length > 0 && details.membership === "joined" && details.status !== "dismissed";
  const members = readsMembers ? await lookupGroupMembers(core, { groupId, userIds }) : [];
  return { details, members };
}

function applicantOf(core: SessionCore, request: GroupOperationRequest): string | undefined {
  if (request.kind === "join") return core.ownOpenImUserId;
  return request.kind === "respond-application"
    ? request.input.application.applicantUserId
    : undefined;
}

function dispatchGroupManagement(im: ImClient, request: GroupOperationRequest): Promise<unknown> {
  switch (request.kind) {
    case "update-info":
      return im.updateGroupInfo(request.input);
    case "invite":
      return im.inviteGroupMembers(request.input);
    case "remove-member":
      return im.removeGroupMember(request.input);
    case "member-mute":
      return im.setGroupMemberMute(request.input);
    case "group-mute":
      return im.setGroupMute(request.input);
    case "member-role":
      return im.setGroupMemberRole(request.input);
    case "member-nickname":
      return im.setGroupMemberNickname(request.input);
    case "transfer-owner":
      return im.transferGroupOwner(request.input);
    case "join":
      return im.requestJoinGroup(request.input);
    case "respond-application":
      return im.respondGroupApplication(request.input);
  }
}

function assertWanted(isWanted: (() => boolean) | undefined): void {
  if (isWanted && !isWanted()) throw cancelled();
}

function cancelled(): CoreError {
  return new CoreError("REQUEST_CANCELLED", "操作已取消。");
}

function refused(message: string): CoreError {
  return new CoreError("INVALID_GROUP", message);
}
