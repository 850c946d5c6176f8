import type { ConversationSummary } from "./ConversationSummary";

const RECENT_LIMIT = 10;

export interface ConversationPage {
  readonly items: readonly ConversationSummary[];
  readonly nextCursor?: string | undefined;
}

/** The chats with the latest messages. Pinned ones come first in the list, so they do not end the search. */
export async function recentConversations(
  list: (request: { limit: number; cursor?: string }) => Promise<ConversationPage>,
  signal?: AbortSignal,
): Promise<ConversationSummary[]> {
  const ids = new Set<string>();
  const cursors = new Set<string>();
  let recent: ConversationSummary[] = [];
  let unpinned = 0;
  let cursor: string | undefined;
  while (true) {
    assertWanted(signal);
    const page = await list(cursor === undefined ? { limit: 100 } : { limit: 100, cursor });
    assertWanted(signal);
    for (const conversation of page.items) {
      if (ids.has(conversation.id) || conversation.historyCleared) continue;
      if (!conversation.latestMessage) continue;
      ids.add(conversation.id);
      recent.push(conversation);
      if (!conversation.isPinned) unpinned += 1;
    }
    recent = recent.sort(newestFirst).slice(0, RECENT_LIMIT);
    cursor = page.nextCursor;
    if (cursor !== undefined && cursors.has(cursor)) throw new Error("会话分页无法继续。");
    if (cursor === undefined || unpinned >= RECENT_LIMIT) return recent;
    cursors.add(cursor);
  }
}

function assertWanted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new Error("操作已取消。");
}

function newestFirst(a: ConversationSummary, b: ConversationSummary): number {
  const difference = (b.latestMessage?.sentAtMs ?? 0) - (a.latestMessage?.sentAtMs ?? 0);
  return difference || a.id.localeCompare(b.id);
}
