import type { ConversationSummary } from "./ConversationSummary";
import { conversationIndexes, rememberConversationChange } from "./conversationChanges";

type Conversations = readonly ConversationSummary[];

/** Sums are kept per list, so that one changed row costs one subtraction. */
const unreadTotals = new WeakMap<Conversations, number>();

export function findSnapshotConversation(
  conversations: Conversations,
  id: string,
  accept: (conversation: ConversationSummary) => boolean = () => true,
): ConversationSummary | undefined {
  const index = conversationIndexes.get(conversations);
  if (!index) return conversations.find((row) => row.id === id && accept(row));
  const position = index.get(id);
  const row = position === undefined ? undefined : conversations[position];
  return row && accept(row) ? row : undefined;
}

/** Unread messages of the list, without the excluded row and never above the cap. */
export function snapshotUnreadCount(
  conversations: Conversations,
  excluded?: ConversationSummary,
  cap = Number.POSITIVE_INFINITY,
): number {
  const total = unreadTotals.get(conversations);
  if (total !== undefined) return Math.min(cap, total - (excluded?.unreadCount ?? 0));
  let sum = 0;
  let excludedCount = 0;
  for (const row of conversations) {
    if (row === excluded) excludedCount = row.unreadCount;
    else sum += row.unreadCount;
    if (sum >= cap) return cap;
  }
  unreadTotals.set(conversations, sum + excludedCount);
  return sum;
}

/** The position of each id in the list, built when the list has none yet. */
export function conversationIndex(conversations: Conversations): Map<string, number> {
  let index = conversationIndexes.get(conversations);
  if (!index) {
    index = new Map(conversations.map((row, position) => [row.id, position]));
    conversationIndexes.set(conversations, index);
  }
  return index;
}

/** Tells readers that `next` differs from `previous` in one row, replaced or added at the end. */
export function rememberSingleConversation(
  previous: Conversations,
  next: Conversations,
  position: number,
): void {
  const current = next[position];
  if (!current) return;
  const replaced = previous[position];
  moveIndex(previous, next);
  rememberConversationChange(previous, next, { previous: replaced, current, position });
  const total = unreadTotals.get(previous);
  if (total === undefined) return;
  unreadTotals.set(next, total - (replaced?.unreadCount ?? 0) + current.unreadCount);
}

/** Tells readers that `next` is `previous` with rows added at its end. */
export function rememberAppendedConversations(previous: Conversations, next: Conversations): void {
  moveIndex(previous, next);
  rememberConversationChange(previous, next, "append");
  const total = unreadTotals.get(previous);
  if (total === undefined) return;
  let sum = total;
  for (const row of next.slice(previous.length)) sum += row.unreadCount;
  unreadTotals.set(next, sum);
}

/** Hands the index on to a list that keeps every row of the earlier one in its place. */
export function moveIndex(previous: Conversations, next: Conversations): void {
  const index = conversationIndex(previous);
  conversationIndexes.delete(previous);
  for (let position = previous.length; position < next.length; position += 1) {
    const row = next[position];
    if (row) index.set(row.id, position);
  }
  conversationIndexes.set(next, index);
}

/** True when a reported row says nothing new. */
export function sameConversation(old: ConversationSummary, row: ConversationSummary): boolean {
  if (old.recipient.kind !== row.recipient.kind || old.recipient.id !== row.recipient.id) {
    return false;
  }
  const before: Readonly<Record<string, unknown>> = { ...old };
  const after: Readonly<Record<string, unknown>> = { ...row };
  for (const [field, value] of Object.entries(after)) {
    if (field !== "recipient" && !sameValue(before[field], value)) return false;
  }
  return Object.entries(before).every(([field, value]) => value === undefined || field in after);
}

function sameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
  return JSON.stringify(a) === JSON.stringify(b);
}
