/**
 * Removes chats in sequence and sorts their ids into completed and failed, asking `current` before
 * and after each removal whether to go on.
 */
export interface ConversationBatchDeletion {
  completed: string[];
  failed: { id: string; cause: unknown }[];
  cancelled: boolean;
}

export interface ConversationBatchOptions {
  /** Whether the deletion is still wanted. */
  readonly current: () => boolean;
  readonly remove: (id: string) => Promise<unknown>;
  readonly onDeleted?: ((id: string) => void) | undefined;
}

/** Deletes chats one after another; one that fails does not stop the others. */
export async function deleteConversationBatch(
  ids: readonly string[],
  { current, remove, onDeleted }: ConversationBatchOptions,
): Promise<ConversationBatchDeletion> {
  // Starts out as cancelled, so both early returns report it without further work.
  const result: ConversationBatchDeletion = { completed: [], failed: [], cancelled: true };
  for (const id of new Set(ids)) {
    if (!current()) return result;
    // The wrapper marks a failure even when the thrown value is undefined.
    let failure: { cause: unknown } | undefined;
    try {
      await remove(id);
    } catch (cause) {
      failure = { cause };
    }
    if (!current()) return result;
    if (failure) {
      result.failed.push({ id, ...failure });
    } else {
      result.completed.push(id);
      onDeleted?.(id);
    }
  }
  return { ...result, cancelled: false };
}
