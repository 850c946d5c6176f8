import { type ImRecipient, sameRecipient } from "../recipient";
import type { ConversationSummary } from "./ConversationSummary";
import { conversationChange, conversationPageAppended } from "./conversationChanges";

type Conversations = readonly ConversationSummary[];

/** Finds the chat with one user or group in successive lists. */
export function selectRecipientConversation(
  recipient: ImRecipient,
): (conversations: Conversations) => ConversationSummary | undefined {
  const matches = (row: ConversationSummary) => sameRecipient(row.recipient, recipient);
  let last: Conversations | undefined;
  let position = -1;

  const follow = (conversations: Conversations): number => {
    if (conversationPageAppended(last, conversations)) {
      if (position >= 0) return position;
      const start = last?.length ?? 0;
      const found = conversations.slice(start).findIndex(matches);
      return found < 0 ? -1 : start + found;
    }
    const change = conversationChange(last, conversations);
    if (!change) return conversations.findIndex(matches);
    if (position >= 0 && change.position > position) return position;
    if (matches(change.current)) return change.position;
    return change.position === position ? conversations.findIndex(matches) : position;
  };

  return (conversations) => {
    if (conversations !== last) {
      position = follow(conversations);
      last = conversations;
    }
    return conversations[position];
  };
}
