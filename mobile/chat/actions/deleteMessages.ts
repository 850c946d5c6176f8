import type { ChatMessage } from "../../../core/messages/chatMessage";
import { againWhenBack } from "../../../core/session/comingBack";
import { EXIT_DELAY_MS, EXIT_MS } from "../list/exitTiming";
import type { ChatPage } from "../state/ChatPage";

export interface DeletionResult {
  readonly deleted: number;
  /** Also those that were not tried, since the connection broke. */
  readonly failed: number;
  readonly lastError?: unknown;
}

/** What was refused lies on this device alone, and can go as well. */
export const isDeletable = ({ status, sequence }: ChatMessage): boolean =>
  status === "failed" || (status === "server-confirmed" && Boolean(sequence));

/** Adds ids to the rows that are leaving, or takes them back; the same set when nothing changes. */
export function markDeleting(page: ChatPage, ids: readonly string[], deleting: boolean): void {
  const { deletingIds } = page.getSnapshot();
  if (ids.every((id) => deletingIds.has(id) === deleting)) return;
  const next = new Set(deletingIds);
  for (const id of ids) {
    if (deleting) next.add(id);
    else next.delete(id);
  }
  page.change({ deletingIds: next });
}

/**
 * Lets the rows of the messages leave and deletes one message after the other, also when the person leaves the chat.
 * Rows whose message could not be deleted come back. Undefined when nobody is left to hear of the result.
 */
export async function deleteMessages(
  page: ChatPage,
  messages: readonly ChatMessage[],
  reduceMotion: boolean,
): Promise<DeletionResult | undefined> {
  if (messages.length === 0) return undefined;
  const { session, conversation, generation } = page;
  const isCurrent = () => session.snapshot.generation === generation;
  const find = ({ clientMsgId, sentAtMs }: ChatMessage) =>
    session.messageById(conversation.id, clientMsgId, sentAtMs);
  const ids = messages.map(({ clientMsgId }) => clientMsgId);
  markDeleting(page, ids, true);
  if (!reduceMotion) {
    await new Promise((resolve) => setTimeout(resolve, EXIT_DELAY_MS + EXIT_MS));
  }
  if (!isCurrent()) return undefined;
  page.list?.prepareRemoval();
  page.change({ removedIds: new Set([...page.getSnapshot().removedIds, ...ids]) });

  let lastError: unknown;
  for (const message of messages) {
    try {
      await againWhenBack(session, undefined, async () => {
        const live = isCurrent() ? find(message) : undefined;
        if (live && isDeletable(live)) await session.deleteMessage(live);
      });
    } catch (error) {
      lastError = error;
    }
  }
  if (!page.mounted || !isCurrent()) return undefined;
  const remaining = new Set(messages.filter(find).map(({ clientMsgId }) => clientMsgId));
  if (remaining.size > 0) {
    const removedIds = new Set(
      [...page.getSnapshot().removedIds].filter((id) => !remaining.has(id)),
    );
    page.change({ removedIds });
    markDeleting(page, [...remaining], false);
  }
  const failed = remaining.size;
  return { deleted: ids.length - failed, failed, ...(lastError !== undefined && { lastError }) };
}
