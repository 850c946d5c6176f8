import { SideTable } from "../../../lib/sideTable";
import type { ChatMessage } from "../chatMessage";
import type { ConversationSummary } from "./ConversationSummary";

/** Messages that may stand in for the latest one of a chat, by conversation id. */
export type LatestMessageOverrides = ReadonlyMap<string, ChatMessage>;

const MAX_RECORDED_KEYS = 64;
const changedKeys = new SideTable<LatestMessageOverrides, readonly string[]>();

export function updateConversationLatest(
  overrides: LatestMessageOverrides,
  updates: LatestMessageOverrides,
): LatestMessageOverrides {
  const next = new Map([...overrides, ...updates]);
  if (updates.size > 0 && updates.size <= MAX_RECORDED_KEYS) {
    changedKeys.set(overrides, next, [...updates.keys()]);
  }
  return next;
}

/** The chats whose override may differ between two versions; undefined when that is not known. */
export function changedOverrideIds(
  previous: LatestMessageOverrides,
  next: LatestMessageOverrides,
): readonly string[] | undefined {
  return changedKeys.get(previous, next);
}

export function effectiveLatestMessage(
  conversation: ConversationSummary,
  overrides: LatestMessageOverrides | undefined,
): ChatMessage | undefined {
  const own = conversation.latestMessage;
  const override = overrides?.get(conversation.id);
  return override && (!own || override.sentAtMs >= own.sentAtMs) ? override : own;
}
