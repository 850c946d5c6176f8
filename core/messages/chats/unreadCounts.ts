import type { ConversationSummary } from "./ConversationSummary";
import { conversationChange, conversationPageAppended } from "./conversationChanges";

type UnreadSelector = (conversations: readonly ConversationSummary[]) => number;

/** All unread messages but those of the direct chats with the given users. */
export function selectUnreadExcludingUsers(users: ReadonlySet<string>): UnreadSelector {
  return selectRunningTotal(({ recipient, unreadCount }) =>
    recipient.kind === "user" && users.has(recipient.id) ? 0 : unreadCount,
  );
}

export function selectUnmutedUnreadCount(): UnreadSelector {
  return selectRunningTotal(({ notificationsMuted, unreadCount }) =>
    notificationsMuted ? 0 : unreadCount,
  );
}

type Conversations = readonly ConversationSummary[];

/** Sums a number of every chat; after one changed row or an appended page only those rows are read. */
function selectRunningTotal(
  share: (conversation: ConversationSummary) => number,
): (conversations: Conversations) => number {
  let total = 0;
  let last: Conversations | undefined;
  const sum = (rows: Conversations, start: number) =>
    rows.reduce((value, row) => value + share(row), start);

  return (conversations) => {
    if (conversations === last) return total;
    const change = conversationChange(last, conversations);
    if (change && Number.isSafeInteger(total)) {
      total += share(change.current) - (change.previous ? share(change.previous) : 0);
    } else if (last && conversationPageAppended(last, conversations)) {
      total = sum(conversations.slice(last.length), total);
    } else {
      total = sum(conversations, 0);
    }
    last = conversations;
    return total;
  };
}
