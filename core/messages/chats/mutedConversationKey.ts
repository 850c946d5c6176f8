import type { ConversationSummary } from "./ConversationSummary";
import { conversationChange, conversationPageAppended } from "./conversationChanges";

type Conversations = readonly ConversationSummary[];

/** A text that changes exactly when other chats than before are muted or cleared. */
export function selectMutedConversationKey(): (conversations: Conversations) => string {
  let ids: string[] = [];
  let key = "[]";
  let last: Conversations | undefined;

  const follow = (conversations: Conversations): string[] => {
    const change = conversationChange(last, conversations);
    if (change) {
      const { previous, current } = change;
      const wasSilent = previous !== undefined && isSilent(previous);
      if (isSilent(current) === wasSilent) return ids;
      return wasSilent ? ids.filter((id) => id !== current.id) : [...ids, current.id].sort();
    }
    const isAppended = last !== undefined && conversationPageAppended(last, conversations);
    const added = silentIds(isAppended ? conversations.slice(last?.length) : conversations);
    if (isAppended) return added.length > 0 ? [...ids, ...added].sort() : ids;
    return added.sort();
  };

  return (conversations) => {
    if (conversations === last) return key;
    const next = follow(conversations);
    if (next !== ids) key = JSON.stringify(next);
    ids = next;
    last = conversations;
    return key;
  };
}

function isSilent({ notificationsMuted, historyCleared }: ConversationSummary): boolean {
  return !!notificationsMuted || !!historyCleared;
}

function silentIds(conversations: Conversations): string[] {
  return conversations.filter(isSilent).map(({ id }) => id);
}
