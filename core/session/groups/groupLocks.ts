import { CoreError } from "../../kernel/CoreError";
import { isOutcomeOpen } from "../../kernel/openOutcome";
import type { SessionLease } from "../../kernel/SessionScope";
import type { SessionCore } from "../state/SessionCore";

/** While the outcome of leaving or dismissing a group is open, nothing else may change it. */
export function assertGroupExitUnlocked(
  core: SessionCore,
  lease: SessionLease,
  groupId: string,
): void {
  const { groupExitHeads, groupExitReceipts } = core.connection;
  const receipt = groupExitReceipts.get(groupExitHeads.get(groupId) ?? "");
  if (receipt?.lease !== lease) return;
  if (receipt.inFlight || isOutcomeOpen(receipt.state)) {
    throw new CoreError("INVALID_GROUP", "此群的退出或解散结果尚未确认，请先核对原操作。");
  }
}

/** Nor may anything while the outcome of an earlier management operation is open. */
export function assertGroupManagementUnlocked(
  core: SessionCore,
  lease: SessionLease,
  groupId: string,
): void {
  assertGroupExitUnlocked(core, lease, groupId);
  const { groupMutationHeads, groupMutationReceipts, groupJoins } = core.connection;
  const head = groupMutationHeads.get(groupId) ?? "";
  const receipt = groupMutationReceipts.get(head);
  if (receipt?.lease !== lease) return;
  if (isOutcomeOpen(receipt.state) || groupJoins.has(head)) {
    throw new CoreError("INVALID_GROUP", "此群的上一项管理操作尚未确认，请先检查原操作结果。");
  }
}

export function assertNoGroupChange(core: SessionCore, groupId: string): void {
  if (!core.connection.pendingGroupMutations.has(groupId)) return;
  throw new CoreError("INVALID_GROUP", "此群的另一项操作仍在处理，请等待完成。");
}
