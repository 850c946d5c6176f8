/*
 * Leaves or dismisses groups and keeps a receipt for each operation id, so that a repeated request
 * cannot submit twice. attemptExit reads the group, submits, and reads again to learn the outcome.
 * A receipt starts as "pending" and becomes "confirmed", "unconfirmed" (not submitted, or a
 * reading contradicts it) or "uncertain" (may have taken effect). waitForGroupExit limits only the
 * caller's wait, and reconcileGroupExit settles a finished receipt by a new reading.
 * groupExitHeads names the latest operation of each group, from which the states are reported.
 * quitGroup and dismissGroup use mutateGroup instead of receipts.
 */
import { z } from "zod";
import { CoreError, toCoreError } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import {
  cloneGroupExitRequest,
  type GroupExitInput,
  GroupExitInputSchema,
  groupExitAllowed,
  groupExitMatches,
  groupExitOutcome,
  MAX_GROUP_EXIT_RECEIPTS,
  type ReconcileGroupExitInput,
  ReconcileGroupExitInputSchema,
} from "../../social/groupExit";
import { GroupIdSchema } from "../../social/groupMembers";
import { readSettled } from "../../social/groupReadRaces";
import { type GroupDetails, GroupDetailsSchema } from "../../social/groupRecords";
import type { GroupExitCheck, GroupExitReceipt, GroupExitState } from "../state/groupReceipts";
import type { SessionCore } from "../state/SessionCore";
import { mutateGroup } from "./groupChange";
import { assertGroupManagementUnlocked, assertNoGroupChange } from "./groupLocks";
import { invalidateGroups, removeLeftGroup } from "./groupMembership";
import { assertGroupRevision, assertOwnDetails, getGroupDetails } from "./groupReads";
import { groupInput, groupResponse } from "./groupRecordChecks";

/**
 * Leaves or dismisses a group under an operation id that the caller chose once. Called again with the
 * same id it joins the running attempt or checks the outcome of the earlier one; it never submits twice.
 */
export async function exitGroup(core: SessionCore, given: GroupExitInput): Promise<void> {
  const lease = core.requireReady();
  const request = cloneGroupExitRequest(groupInput(GroupExitInputSchema, given));
  const { groupId, clientOperationId } = request;
  // Covers the whole request: the same id with another joinedAtMs is already a different intent.
  const identity = JSON.stringify(request);
  const { groupExitReceipts, groupExitHeads, groupMutationReceipts } = core.connection;
  // Looked up before the lock checks, since the open receipt of this very operation would make
  // them refuse its retry.
  const earlier = groupExitReceipts.get(clientOperationId);
  if (earlier) {
    if (earlier.identity !== identity) {
      throw refused("操作标识已用于其他退出或解散意图，请保留原请求检查结果。");
    }
    if (earlier.inFlight) return waitForGroupExit(core, earlier);
    // A settled id is only checked, never submitted again. If the check does not confirm it, a
    // further try needs a new id.
    const { state } = await reconcileGroupExit(core, { groupId, clientOperationId });
    if (state === "confirmed") return;
    throw refused("原操作的当前结果未确认；请读取最新资料并重新确认后续意图。");
  }
  if (groupMutationReceipts.has(clientOperationId)) {
    throw refused("操作标识已用于其他群操作，请保留原请求检查结果。");
  }
  assertGroupManagementUnlocked(core, lease, groupId);
  assertNoGroupChange(core, groupId);
  // Exits and other group operations share one limit. Nothing in this module deletes a receipt, so
  // finished ones count too.
  if (groupExitReceipts.size + groupMutationReceipts.size >= MAX_GROUP_EXIT_RECEIPTS) {
    throw refused("本次登录的群操作记录已满，请重新登录后继续。");
  }

  const receipt: GroupExitReceipt = {
    lease,
    request: Object.freeze(request),
    identity,
    state: "pending",
    submitted: false,
    inFlight: true,
  };
  // Nothing is awaited between the lock checks and this entry, so two calls cannot both pass them.
  // From here on inFlight locks the group.
  groupExitReceipts.set(clientOperationId, receipt);
  groupExitHeads.set(groupId, clientOperationId);
  receipt.task = attemptExit(core, receipt);
  invalidateGroups(core, lease);
  return waitForGroupExit(core, receipt);
}

async function attemptExit(core: SessionCore, receipt: GroupExitReceipt): Promise<void> {
  const { lease, request } = receipt;
  let missed = false;
  try {
    // Yields so that exitGroup can store the task and announce the pending state before the work
    // begins.
    await null;
    await submitExit(core, receipt);
    // The server's answer alone does not confirm the exit; this second reading decides.
    const details = await readSettled(() =>
      observeSubmittedGroupExit(core, lease, request.groupId),
    );
    core.scope.assertCurrent(lease);
    if (!groupExitMatches(request, groupExitOutcome(request, details))) {
      // Tells the catch block that a reading contradicts the exit. The state becomes "unconfirmed"
      // although the request was submitted.
      missed = true;
      throw new CoreError(
        "IM_FAILURE",
        "已核对当前群或成员关系，尚未符合原退出或解散意图，请重新确认。",
      );
    }
    receipt.state = "confirmed";
    removeLeftGroup(core, request.groupId);
  } catch (failure) {
    // Once the lease has lapsed the state stays as it was; only inFlight is still cleared below.
    if (core.scope.isCurrent(lease)) {
      // Once submitted it may have taken effect, unless a reading says that it did not.
      receipt.state = missed || !receipt.submitted ? "unconfirmed" : "uncertain";
    }
    throw toCoreError(failure);
  } finally {
    receipt.inFlight = false;
    if (core.scope.isCurrent(lease)) invalidateGroups(core, lease);
  }
}

async function submitExit(core: SessionCore, receipt: GroupExitReceipt): Promise<void> {
  const { lease, request } = receipt;
  core.assertReady(lease);
  const details = await readSettled(() => getGroupDetails(core, request.groupId));
  core.assertReady(lease);
  // The caller chose on the basis of older details, so the request is held against a fresh reading
  // before anything is sent.
  if (!groupExitAllowed(request, details, core.ownOpenImUserId ?? "")) {
    throw refused("群组、入群代次或当前角色已变化，请重新读取群资料并确认。");
  }
  // Set before the call, because from then on an error cannot prove that nothing happened. Set
  // afterwards, a lost answer would count as "unconfirmed" and unlock the group too early.
  receipt.submitted = true;
  invalidateGroups(core, lease);
  core.assertReady(lease);
  const result: unknown = await (request.action === "quit"
    ? core.im.quitGroup(request.groupId)
    : core.im.dismissGroup(request.groupId));
  core.scope.assertCurrent(lease);
  // Success comes without a value. Anything else fails the attempt and, as it was submitted,
  // leaves it "uncertain".
  if (result !== undefined) {
    throw new CoreError("INVALID_RESPONSE", "退出或解散操作的确认格式不正确。");
  }
}

/** One reading, without the bookkeeping of a member's reading: the account has just left. */
async function observeSubmittedGroupExit(
  core: SessionCore,
  lease: SessionLease,
  groupId: string,
): Promise<GroupDetails> {
  // Revision and epoch are noted before the request; if either has moved when the answer arrives,
  // the reading is discarded with an error.
  const { groupsRevision } = core.current;
  const epoch = core.readEpoch;
  const details = groupResponse(GroupDetailsSchema, await core.im.getGroupDetails(groupId));
  core.assertReady(lease);
  if (core.readEpoch !== epoch) {
    throw new CoreError("IM_NOT_READY", "连接状态已变化，请在恢复完成后重新核对。");
  }
  assertGroupRevision(core, lease, groupsRevision);
  assertOwnDetails(core, groupId, details);
  return details;
}

/** The attempt goes on when this wait ends early; its outcome then replaces "uncertain". */
async function waitForGroupExit(core: SessionCore, receipt: GroupExitReceipt): Promise<void> {
  const { lease, task } = receipt;
  try {
    if (task) await core.wait(lease, task);
  } catch (failure) {
    const error = toCoreError(failure);
    if (error.code !== "REQUEST_TIMEOUT") throw error;
    // An attempt that finished just before the timeout was handled keeps its real outcome. The
    // second condition spares further waiters a needless invalidation.
    if (core.scope.isCurrent(lease) && receipt.inFlight && receipt.state !== "uncertain") {
      receipt.state = "uncertain";
      invalidateGroups(core, lease);
    }
    throw new CoreError(
      "REQUEST_TIMEOUT",
      "退出或解散等待超时，结果尚未确认；请核对原操作，勿重复提交。",
    );
  }
}

/** Reads the group to see whether an earlier exit took effect. */
export async function reconcileGroupExit(
  core: SessionCore,
  given: ReconcileGroupExitInput,
): Promise<GroupExitCheck> {
  const lease = core.requireReady();
  const { groupId, clientOperationId } = groupInput(ReconcileGroupExitInputSchema, given);
  const receipt = core.connection.groupExitReceipts.get(clientOperationId);
  // An unknown id fails here too, as its missing lease differs from the current one.
  if (receipt?.lease !== lease || receipt.request.groupId !== groupId) {
    throw refused("此退出或解散操作不属于当前账号与群组。");
  }
  // While the attempt runs its state belongs to attemptExit, so a check must not overwrite it.
  const settle = (state: GroupExitReceipt["state"]) => {
    if (receipt.inFlight || receipt.state === state) return;
    receipt.state = state;
    invalidateGroups(core, lease);
  };
  let details: GroupDetails;
  try {
    details = await getGroupDetails(core, groupId);
  } catch (failure) {
    // Without a reading nothing is known about the present, so even a settled receipt goes back to
    // "uncertain".
    if (core.scope.isCurrent(lease)) settle("uncertain");
    throw failure;
  }
  core.scope.assertCurrent(lease);
  const { request } = receipt;
  const outcome = groupExitOutcome(request, details);
  const matches = groupExitMatches(request, outcome);
  if (matches && !receipt.inFlight) removeLeftGroup(core, groupId);
  // A running attempt is reported as "pending" even if the details already match or a timed-out
  // wait has marked it "uncertain"; settle then changes nothing.
  const state = receipt.inFlight ? "pending" : matches ? "confirmed" : "unconfirmed";
  settle(state);
  return { state, request: cloneGroupExitRequest(request), details, outcome };
}

export function getGroupExitState(core: SessionCore, given: string): GroupExitState {
  const groupId = groupInput(GroupIdSchema, given);
  const head = core.connection.groupExitHeads.get(groupId);
  return exitState(core, head) ?? { state: "idle" };
}

export function listGroupExitStates(core: SessionCore): GroupExitState[] {
  const heads = [...core.connection.groupExitHeads.values()];
  // flatMap drops the heads that have no receipt under the current lease.
  return heads.flatMap((head) => exitState(core, head) ?? []);
}

function exitState(core: SessionCore, clientOperationId = ""): GroupExitState | undefined {
  const receipt = core.connection.groupExitReceipts.get(clientOperationId);
  if (!receipt || receipt.lease !== core.lease) return undefined;
  const { state, request, submitted } = receipt;
  return { state, request: cloneGroupExitRequest(request), submitted };
}

export function quitGroup(core: SessionCore, groupId: string): Promise<void> {
  return leaveGroup(core, groupId, "quit");
}

export function dismissGroup(core: SessionCore, groupId: string): Promise<void> {
  return leaveGroup(core, groupId, "dismiss");
}

/** The plain forms, without a receipt. */
async function leaveGroup(
  core: SessionCore,
  given: string,
  action: GroupExitInput["action"],
): Promise<void> {
  const lease = core.requireReady();
  const groupId = groupInput(GroupIdSchema, given);
  // The action serves as identity and the group as key, so a parallel "quit" shares this run.
  // z.undefined() fits because the callback returns nothing.
  await mutateGroup(core, lease, groupId, action, z.undefined(), async () => {
    const details = await getGroupDetails(core, groupId);
    core.assertReady(lease);
    const { selfMember } = details;
    const isMember =
      details.membership === "joined" && details.status !== "dismissed" && selfMember !== null;
    // Dismissing needs both the role and the owner id to agree, while the role alone bars
    // quitting. With role "owner" but another ownerUserId, both actions are refused.
    const isOwner = selfMember?.role === "owner" && details.ownerUserId === core.ownOpenImUserId;
    if (action === "quit" && (!isMember || selfMember?.role === "owner")) {
      throw refused("只有仍在群内的非群主成员可以退出此群。");
    }
    if (action === "dismiss" && (!isMember || !isOwner)) {
      throw refused("只有当前群主可以解散仍有效的群组。");
    }
    const result: unknown = await (action === "quit"
      ? core.im.quitGroup(groupId)
      : core.im.dismissGroup(groupId));
    if (result !== undefined) {
      throw new CoreError(
        "INVALID_RESPONSE",
        action === "quit" ? "退出群组的确认格式不正确。" : "解散群组的确认格式不正确。",
      );
    }
    // The account may have changed during the call; the group must not be removed from another
    // session's state.
    core.scope.assertCurrent(lease);
    removeLeftGroup(core, groupId);
  });
}

function refused(message: string): CoreError {
  return new CoreError("INVALID_GROUP", message);
}
