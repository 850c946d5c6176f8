import type { AccountPreferences } from "../../../core/api/accountRecords";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import { findSnapshotConversation } from "../../../core/messages/chats/snapshotConversations";
import {
  findHistoryMessage,
  isCanonicalHistory,
} from "../../../core/messages/history/sessionHistory";
import type { ImRecipient } from "../../../core/messages/recipient";
import {
  type NotificationIdentity,
  notificationIdentity,
} from "../../../core/notifications/identity";
import { canBrowseCachedHistory } from "../../../core/session/chat/cachedHistory";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";

/** What the rules of notifications know of the app. */
export interface NativeNotificationContext {
  readonly snapshot: SessionSnapshot;
  /** None until they are loaded; nothing notifies before. */
  readonly preferences: AccountPreferences | undefined;
  /** The own id at the messaging service. */
  readonly userId: string;
  /** The chat that the person is reading. */
  readonly activeConversationId?: string | undefined;
  /** Friends deleted while the app runs: their chats notify no more. */
  readonly suppressedUserIds: ReadonlySet<string>;
  /** What only this person calls the chat. */
  readonly privateName?: (chat: ImRecipient) => string | undefined;
  readonly onConversation: (conversationId: string) => void;
  readonly onError: (issue: string) => void;
}

/** The newest messages are looked through one by one: most notifications are about one of them. */
const NEWEST = 8;

/** The loaded message of that identity. */
export function receivedNotificationMessage(
  messages: readonly ChatMessage[],
  identity: Pick<NotificationIdentity, "scopeKey" | "conversationId" | "clientMsgId">,
): ChatMessage | undefined {
  for (let index = messages.length - 1; index >= 0; index -= 1) {
    if (index === messages.length - 1 - NEWEST && isCanonicalHistory(messages)) {
      return findHistoryMessage(messages, identity);
    }
    const message = messages[index];
    if (
      message?.clientMsgId === identity.clientMsgId &&
      message.conversationId === identity.conversationId &&
      message.scopeKey === identity.scopeKey
    ) {
      return message;
    }
  }
  return undefined;
}

/** Whether a tap on its notification may lead to the chat. */
export function nativeNotificationCanNavigate(
  { snapshot, preferences }: NativeNotificationContext,
  { scopeKey, generation, conversationId, clientMsgId }: NotificationIdentity,
): boolean {
  const { scope, conversations } = snapshot;
  if (!notificationIdentity(scope, generation, conversationId, clientMsgId)) return false;
  const isHere = snapshot.generation === generation && scope?.scopeKey === scopeKey;
  if (!isHere || !canBrowseCachedHistory(snapshot.phase)) return false;
  if (preferences?.notifications.enabled !== true) return false;
  const conversation = findSnapshotConversation(conversations, conversationId);
  return !!conversation && !conversation.notificationsMuted && !conversation.historyCleared;
}

export function nativeNotificationCanOpen(
  context: NativeNotificationContext,
  target: NotificationIdentity,
): boolean {
  return context.snapshot.phase === "ready" && nativeNotificationCanNavigate(context, target);
}

/** The message that a notification of this device may show now. */
export function nativeNotificationMessage(
  context: NativeNotificationContext,
  target: NotificationIdentity,
): ChatMessage | undefined {
  return mayNotify(context, target) ? presentableMessage(context, target) : undefined;
}

/** A pushed notification may show a message that this device has not loaded yet. */
export function nativeNotificationCanPresentRemote(
  context: NativeNotificationContext,
  target: NotificationIdentity,
): boolean {
  if (!mayNotify(context, target)) return false;
  const message = receivedNotificationMessage(context.snapshot.messages, target);
  return !message || presentableMessage(context, target, message) !== undefined;
}

/** With previews off, nothing says whom the message is from. */
export function nativeNotificationTitle(
  { snapshot, preferences, privateName }: NativeNotificationContext,
  { conversationId }: NotificationIdentity,
): string {
  const conversation = preferences?.notifications.preview
    ? findSnapshotConversation(snapshot.conversations, conversationId)
    : undefined;
  if (!conversation) return "Pelio Chat";
  return privateName?.(conversation.recipient) || conversation.title;
}

/** A message of these kinds tells of something that people do not write to each other. */
export function isNotifying({ kind }: ChatMessage): boolean {
  return kind !== "system" && kind !== "revoked";
}

/**
 * Whether a message waits to be read: the newest of others do, as many as the chat's row counts. Undefined until the
 * row, which follows its messages, knows this one: another device may have read it, or muted or cleared the chat.
 */
export function isUnread(
  { snapshot, userId }: Pick<NativeNotificationContext, "snapshot" | "userId">,
  { conversationId, clientMsgId, sequence = 0 }: ChatMessage,
): boolean | undefined {
  const { conversations, messages } = snapshot;
  const row = findSnapshotConversation(conversations, conversationId);
  const newest = row?.latestMessage?.sequence ?? Number.POSITIVE_INFINITY;
  if (!row || row.historyCleared || sequence > newest) return undefined;
  let unread = row.unreadCount;
  for (let index = messages.length - 1; index >= 0 && unread > 0; index -= 1) {
    const other = messages[index];
    if (other?.conversationId !== conversationId || (other.sequence ?? 0) > newest) continue;
    if (other.clientMsgId === clientMsgId) return true;
    // Of those that this version can't read, some don't count.
    const isCounted = isNotifying(other) && other.kind !== "unsupported";
    if (isCounted && other.senderId !== userId) unread -= 1;
  }
  return unread > 0;
}

function mayNotify(context: NativeNotificationContext, target: NotificationIdentity): boolean {
  return (
    context.activeConversationId !== target.conversationId &&
    nativeNotificationCanOpen(context, target)
  );
}

function presentableMessage(
  context: NativeNotificationContext,
  target: NotificationIdentity,
  known?: ChatMessage,
): ChatMessage | undefined {
  const { snapshot, suppressedUserIds, userId } = context;
  const conversation = findSnapshotConversation(snapshot.conversations, target.conversationId);
  if (!conversation) return undefined;
  const { kind, id } = conversation.recipient;
  if (kind === "user" && suppressedUserIds.has(id)) return undefined;

  const message = known ?? receivedNotificationMessage(snapshot.messages, target);
  const isPresentable =
    message?.status === "server-confirmed" &&
    message.senderId !== userId &&
    isNotifying(message) &&
    isUnread(context, message);
  return isPresentable ? message : undefined;
}
