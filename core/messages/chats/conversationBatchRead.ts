import type { ConversationSummary } from "./ConversationSummary";
import type { ConversationPage } from "./recentConversations";
import { findSnapshotConversation } from "./snapshotConversations";

export interface ConversationReadOperation {
  /** Whether the work is still wanted. */
  current(): boolean;
  read(id: string): Promise<unknown>;
  /** The unread count of a chat now; undefined when the session does not hold the chat. */
  unread(id: string): number | undefined;
  snapshotCounts?(): ReadonlyMap<string, number>;
}

export interface BatchReadResult {
  readonly completed: string[];
  /** Still unread at the end, for example because a new message came. */
  readonly pending: string[];
  readonly failed: { readonly id: string; readonly cause: unknown }[];
  readonly cancelled: boolean;
}

interface ReadSession {
  readonly snapshot: { readonly conversations: readonly ConversationSummary[] };
  markConversationRead(id: string): Promise<unknown>;
}

export function conversationReadOperation(
  session: ReadSession,
  current: () => boolean,
): Required<ConversationReadOperation> {
  return {
    current,
    read: (id) => session.markConversationRead(id),
    unread: (id) => findSnapshotConversation(session.snapshot.conversations, id)?.unreadCount,
    snapshotCounts: () =>
      new Map(session.snapshot.conversations.map((row) => [row.id, row.unreadCount])),
  };
}

export function markConversationBatchRead(
  ids: Iterable<string>,
  operation: ConversationReadOperation,
): Promise<BatchReadResult> {
  return readAll(new Set(ids), operation, false);
}

export async function markAllConversationsRead(
  operation: Required<ConversationReadOperation> & {
    list(cursor?: string): Promise<ConversationPage>;
  },
): Promise<BatchReadResult> {
  const cursors = new Set<string>();
  let cursor: string | undefined;
  while (operation.current()) {
    const page = await operation.list(cursor);
    if (!operation.current()) break;
    cursor = page.nextCursor;
    if (cursor === undefined) {
      // A busy chat changes while its page is read, and is missing there. The session has them all by now.
      const unread = [...operation.snapshotCounts()].filter(([, count]) => count > 0);
      return readAll(new Set(unread.map(([id]) => id)), operation, true);
    }
    if (cursors.has(cursor)) throw new Error("Conversation pagination did not advance.");
    cursors.add(cursor);
  }
  return cancelled([]);
}

function cancelled(failed: BatchReadResult["failed"]): BatchReadResult {
  return { completed: [], pending: [], failed, cancelled: true };
}

/** One chat after the other; a chat that could not be read does not stop the others. */
async function readAll(
  ids: ReadonlySet<string>,
  operation: ConversationReadOperation,
  everything: boolean,
): Promise<BatchReadResult> {
  const attempted: string[] = [];
  const failed: BatchReadResult["failed"] = [];
  for (const id of ids) {
    if (!operation.current()) return cancelled(failed);
    const unread = operation.unread(id);
    if (unread === undefined && !everything) continue;
    if (!unread) {
      attempted.push(id);
      continue;
    }
    const failure = await operation.read(id).then(
      () => undefined,
      (cause: unknown) => ({ id, cause }),
    );
    if (!operation.current()) return cancelled(failed);
    if (failure) failed.push(failure);
    else attempted.push(id);
  }
  const counts = everything ? operation.snapshotCounts?.() : undefined;
  const countOf = (id: string) => (counts ? counts.get(id) : operation.unread(id));
  const completed = attempted.filter((id) => countOf(id) === 0);
  const pending = new Set(attempted.filter((id) => countOf(id) !== 0));
  const failedIds = new Set(failed.map(({ id }) => id));
  for (const [id, count] of counts ?? []) {
    if (count > 0 && !failedIds.has(id)) pending.add(id);
  }
  return { completed, pending: [...pending], failed, cancelled: false };
}
