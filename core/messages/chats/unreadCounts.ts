import type { ConversationSummary } from "./ConversationSummary";
import { selectRunningTotal } from "./runningTotal";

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
