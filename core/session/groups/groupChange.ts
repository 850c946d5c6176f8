/*
 * Lets one change at a time run in a group. mutateGroup checks the locks, then joins the entry of
 * the connection's pendingGroupMutations if its identity is the same, refuses if it differs, or
 * starts the operation and registers it. The entry goes when the task settles, not when a caller
 * stops waiting, so after a timeout the group stays locked for as long as the operation runs. An
 * answer must pass the caller's schema before it is returned.
 */
import type { z } from "zod";
import { CoreError, toCoreError } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import type { PendingGroupChange } from "../state/ConnectionState";
import type { SessionCore } from "../state/SessionCore";
import { assertGroupManagementUnlocked } from "./groupLocks";
import { invalidateGroups } from "./groupMembership";
import { groupResponse } from "./groupRecordChecks";

/** Runs one change of a group; the same request joins it, another one is refused meanwhile. */
export async function mutateGroup<Output>(
  core: SessionCore,
  lease: SessionLease,
  groupId: string,
  identity: string,
  schema: z.ZodType<Output, z.ZodTypeDef, unknown>,
  operation: () => Promise<unknown>,
): Promise<Output> {
  assertGroupManagementUnlocked(core, lease, groupId);
  const running = core.connection.pendingGroupMutations.get(groupId);
  if (running) {
    // leaveGroup passes its action as identity, for instance: a second "quit" joins the running
    // one, while a "dismiss" during it is refused.
    if (running.identity !== identity) {
      throw new CoreError("INVALID_GROUP", "此群的上一项操作尚未确认，请等待后再试。");
    }
    // The shared task's value is parsed again with this caller's own schema, and a failure of the
    // task reaches all who joined it.
    return groupResponse(schema, await core.wait(lease, running.task));
  }
  const start = async () => {
    // Yields once, so that registerGroupChange has stored the task before the operation begins.
    // Otherwise a call made from within the operation would find no entry and start a second
    // change.
    await null;
    core.assertReady(lease);
    const result = groupResponse(schema, await operation());
    // Reached only with a valid answer; a failed operation skips it.
    invalidateGroups(core, lease);
    return result;
  };
  const task = start();
  registerGroupChange(core, groupId, { lease, identity, task });
  try {
    return await core.wait(lease, task);
  } catch (failure) {
    const error = toCoreError(failure);
    if (error.code !== "REQUEST_TIMEOUT") throw error;
    throw new CoreError(
      "REQUEST_TIMEOUT",
      "群组操作超时，结果尚未确认；请保留当前操作并检查结果。",
    );
  }
}

/** Locks the group until the change has settled. */
export function registerGroupChange(
  core: SessionCore,
  groupId: string,
  change: PendingGroupChange,
): void {
  const { pendingGroupMutations } = core.connection;
  pendingGroupMutations.set(groupId, change);
  const forget = () => {
    // A late settlement must not remove the entry of a newer change. The map was taken at
    // registration, so this holds even if core.connection has been replaced since.
    if (pendingGroupMutations.get(groupId) === change) pendingGroupMutations.delete(groupId);
  };
  // Handling both outcomes also keeps this derived promise from rejecting unhandled.
  change.task.then(forget, forget);
}
