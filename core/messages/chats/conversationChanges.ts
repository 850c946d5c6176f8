import { SideTable } from "../../../lib/sideTable";
import type { ConversationSummary } from "./ConversationSummary";

type Conversations = readonly ConversationSummary[];

/** One chat changed, or was added at the end; `previous` stood at its position before. */
export interface ConversationChange {
  readonly previous?: ConversationSummary | undefined;
  readonly current: ConversationSummary;
  readonly position: number;
}

const changes = new SideTable<Conversations, ConversationChange | "append">();

/** The position of every chat by its id. The session hands a map on to the next list. */
export const conversationIndexes = new WeakMap<Conversations, Map<string, number>>();

export function rememberConversationChange(
  previous: Conversations,
  next: Conversations,
  change: ConversationChange | "append",
): void {
  changes.set(previous, next, change);
}

export function conversationChange(
  previous: Conversations | undefined,
  next: Conversations,
): ConversationChange | undefined {
  const change = previous && changes.get(previous, next);
  return change === "append" ? undefined : change;
}

/** True when the next list is the previous one with several chats added at its end. */
export function conversationPageAppended(
  previous: Conversations | undefined,
  next: Conversations,
): boolean {
  return previous !== undefined && changes.get(previous, next) === "append";
}
