/*
 * Keeps join requests with an open outcome in an optional journal, so that they can be taken up
 * again in a later session; without a journal the functions return at once. restoreGroupJoins
 * clears what is queued for cleanup, then turns each stored record into an "uncertain" receipt and
 * a head on the connection, which locks the group. removeGroupJoin releases a join by deleting it
 * from the journal first and from groupJoins second.
 */
import { z } from "zod";
import { CoreError, toCoreError } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import type { GroupOperationRequest } from "../../social/groupAdmission";
import { MAX_PENDING_GROUP_JOINS, PersistedGroupJoinSchema } from "../state/groupJoinJournal";
import type { GroupMutationReceipt } from "../state/groupReceipts";
import type { SessionCore } from "../state/SessionCore";

const GroupJoinsSchema = z.array(PersistedGroupJoinSchema).max(MAX_PENDING_GROUP_JOINS);

/** Clears the journals of accounts that signed out; one that cannot be cleared stays queued. */
export async function clearGroupJoinIntents(core: SessionCore): Promise<void> {
  const journal = core.options.groupJoinJournal;
  if (!journal) return;
  const queued = core.groupJoinCleanupScopes;
  // Iterates over a copy, because the map changes during the loop. The first failure ends it and
  // leaves the remaining entries queued.
  for (const [key, entry] of [...queued]) {
    try {
      await core.groupJoinQueue.run(() => journal.clear(entry.scope));
    } catch {
      throw new CoreError("CLEANUP_FAILED", "入群申请草稿清理失败，请重试退出。");
    }
    // An entry queued anew under this key during the clearing is another object and must stay for
    // the next run.
    if (queued.get(key) === entry) queued.delete(key);
  }
}

/** Finds the join requests whose outcome this device never saw; their groups wait for a check. */
export async function restoreGroupJoins(core: SessionCore, lease: SessionLease): Promise<void> {
  const journal = core.options.groupJoinJournal;
  if (!journal) return;
  try {
    // Comes before the read, so that records due for removal are not restored.
    await clearGroupJoinIntents(core);
    const stored = await core.groupJoinQueue.run(() => {
      // Checked within the queued task, since the lease may have lapsed before its turn.
      core.scope.assertCurrent(lease);
      return journal.read(lease.scope);
    });
    core.scope.assertCurrent(lease);
    // One malformed record, or more than the maximum, rejects the whole list.
    const records = GroupJoinsSchema.parse(stored);
    const { groupJoins, groupMutationHeads, groupMutationReceipts } = core.connection;
    for (const record of records) {
      const { groupId, clientOperationId } = record.request;
      // A record must belong to this account and be the only one for its group: a second one finds
      // the head that the first has set and is refused.
      if (
        record.scopeKey !== lease.scope.scopeKey ||
        record.applicantUserId !== core.ownOpenImUserId ||
        groupMutationHeads.has(groupId) ||
        groupJoins.has(clientOperationId)
      ) {
        throw new CoreError("INVALID_RESPONSE", "入群申请草稿归属或操作标识不正确，请先核对。");
      }
      const request: GroupOperationRequest = { kind: "join", input: record.request };
      groupJoins.set(clientOperationId, record);
      groupMutationHeads.set(groupId, clientOperationId);
      // The join may have reached the server, so it counts as submitted. Its entry in groupJoins
      // keeps the group locked even once the state is no longer open.
      groupMutationReceipts.set(clientOperationId, {
        lease,
        request,
        identity: JSON.stringify(request),
        state: "uncertain",
        submitted: true,
        timing: { startedAtMs: record.startedAtMs },
      });
    }
    core.publish();
  } catch (failure) {
    throw toCoreError(failure, "INVALID_RESPONSE");
  }
}

/** A settled join leaves the journal; nothing happens for an operation that is not in it. */
export async function removeGroupJoin(
  core: SessionCore,
  receipt: GroupMutationReceipt,
): Promise<void> {
  const journal = core.options.groupJoinJournal;
  const { groupJoins, groupMutationReceipts } = core.connection;
  const { clientOperationId } = receipt.request.input;
  if (!journal || !groupJoins.has(clientOperationId)) return;
  await core.groupJoinQueue.run(async () => {
    core.scope.assertCurrent(receipt.lease);
    // The receipt may have been replaced while the task was queued; its successor's record must
    // not be deleted.
    if (groupMutationReceipts.get(clientOperationId) !== receipt) {
      throw new CoreError("INVALID_GROUP", "原入群操作已变化，请重新核对。");
    }
    try {
      await journal.remove(receipt.lease.scope, clientOperationId);
    } catch {
      throw new CoreError("CLEANUP_FAILED", "入群申请草稿清理失败，请先核对原操作。");
    }
    core.scope.assertCurrent(receipt.lease);
    // Only after the journal has let go: if the removal fails, the entry stays and the group
    // remains locked.
    groupJoins.delete(clientOperationId);
  });
}
