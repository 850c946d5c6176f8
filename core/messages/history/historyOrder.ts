import type { ChatMessage } from "../chatMessage";
import { normalizeMessage } from "../chatMessage";
import { mergeMessage } from "./mergeMessage";
import {
  clientKey,
  compareTexts,
  type MessageKey,
  messageClientKey,
  messageServerKey,
} from "./messageKeys";

/** Oldest first. Messages of the same time go by their sequence, and those without one by their key. */
export function historyOrder(a: ChatMessage, b: ChatMessage): number {
  if (a.sentAtMs !== b.sentAtMs) return a.sentAtMs - b.sentAtMs;
  if (a.sequence !== undefined && b.sequence !== undefined && a.sequence !== b.sequence) {
    return a.sequence - b.sequence;
  }
  return compareTexts(messageClientKey(a), messageClientKey(b));
}

export function mergeMessages(
  existing: readonly unknown[],
  incoming: readonly unknown[],
): ChatMessage[] {
  return mergeNormalizedMessages(existing.map(normalizeMessage), incoming.map(normalizeMessage));
}

/** All messages of both lists, each once and in history order. Copies of one message become one record. */
export function mergeNormalizedMessages(
  existing: readonly ChatMessage[],
  incoming: readonly ChatMessage[],
): ChatMessage[] {
  const [one, other] = [existing[0], incoming[0]];
  if (one && other && existing.length === 1 && incoming.length === 1 && sameIdentity(one, other)) {
    return [mergeMessage(one, other)];
  }
  const groups = new CopyGroups();
  for (const message of existing) groups.add(message);
  for (const message of incoming) groups.add(message);
  return groups.messages().sort(historyOrder);
}

function sameIdentity(a: ChatMessage, b: ChatMessage): boolean {
  return (
    a.scopeKey === b.scopeKey &&
    a.conversationId === b.conversationId &&
    (a.clientMsgId === b.clientMsgId ||
      (a.serverMsgId !== undefined && a.serverMsgId === b.serverMsgId))
  );
}

interface CopyGroup {
  message: ChatMessage;
  /** The group that took this one over. */
  joined?: CopyGroup;
}

/** Copies of one message share its client id, its server id, or one each with a third copy. */
class CopyGroups {
  readonly #byKey = new Map<string, CopyGroup>();
  readonly #groups = new Set<CopyGroup>();

  add(message: ChatMessage): void {
    const client = messageClientKey(message);
    const server = messageServerKey(message);
    const byClient = this.#find(client);
    const byServer = server === undefined ? undefined : this.#find(server);
    if (byClient && byServer && byClient !== byServer) {
      byClient.message = mergeMessage(byClient.message, byServer.message);
      byServer.joined = byClient;
      this.#groups.delete(byServer);
    }
    let group = byClient ?? byServer;
    if (group) {
      group.message = mergeMessage(group.message, message);
    } else {
      group = { message };
      this.#groups.add(group);
    }
    this.#byKey.set(client, group);
    if (server !== undefined) this.#byKey.set(server, group);
  }

  #find(key: string): CopyGroup | undefined {
    let group = this.#byKey.get(key);
    while (group?.joined) group = group.joined;
    return group;
  }

  messages(): ChatMessage[] {
    return Array.from(this.#groups, (group) => group.message);
  }
}

/** The first index whose message was not sent before the time. */
export function historyInsertionIndex(history: readonly ChatMessage[], sentAtMs: number): number {
  let low = 0;
  let high = history.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if ((history[middle] as ChatMessage).sentAtMs < sentAtMs) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Rows of the same time by client key, for one batch of lookups over one list. */
export type HistoryRowCache = Map<number, ReadonlyMap<string, number>>;

export function historyRowIndex(
  history: readonly ChatMessage[],
  message: MessageKey,
  sentAtMs: number,
  cache?: HistoryRowCache,
): number {
  const known = cache?.get(sentAtMs);
  if (known) return known.get(clientKey(message)) ?? -1;
  const first = historyInsertionIndex(history, sentAtMs);
  if (cache && history[first + 1]?.sentAtMs === sentAtMs && history[first]?.sentAtMs === sentAtMs) {
    const rows = new Map<string, number>();
    for (let index = first; history[index]?.sentAtMs === sentAtMs; index += 1) {
      rows.set(messageClientKey(history[index] as ChatMessage), index);
    }
    cache.set(sentAtMs, rows);
    return rows.get(clientKey(message)) ?? -1;
  }
  for (let index = first; index < history.length; index += 1) {
    const row = history[index] as ChatMessage;
    if (row.sentAtMs !== sentAtMs) return -1;
    if (row === message || hasKey(row, message)) return index;
  }
  return -1;
}

function hasKey(row: ChatMessage, key: MessageKey): boolean {
  return (
    row.clientMsgId === key.clientMsgId &&
    row.conversationId === key.conversationId &&
    row.scopeKey === key.scopeKey
  );
}
