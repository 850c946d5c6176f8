import { findSnapshotConversation } from "../../../core/messages/chats/snapshotConversations";
import type { NotificationIdentity } from "../../../core/notifications/identity";
import {
  isUnread,
  type NativeNotificationContext,
  receivedNotificationMessage,
} from "./notificationContext";

/**
 * Whether the person has read a message, here or elsewhere, or can't any more: it was taken back, or its group was left.
 * For one that is not loaded, as of an earlier start of the app, its chat answers: not while other windows are open,
 * which may know of newer messages.
 */
export function notificationMessageIsRead(
  context: Pick<NativeNotificationContext, "snapshot" | "userId">,
  target: NotificationIdentity,
  isAlone = false,
): boolean {
  const { phase, scope, generation, conversations, messages, leftGroupIds } = context.snapshot;
  const isHere = scope?.scopeKey === target.scopeKey && generation === target.generation;
  if (phase !== "ready" || !isHere) return false;
  const conversation = findSnapshotConversation(conversations, target.conversationId);
  const latest = conversation?.latestMessage;
  const message =
    latest?.clientMsgId === target.clientMsgId
      ? latest
      : receivedNotificationMessage(messages, target);
  if (!message) return isAlone && conversation?.unreadCount === 0;
  if (message.scopeKey !== target.scopeKey || message.status !== "server-confirmed") return false;
  const { kind, recipient } = message;
  if (!conversation) return recipient.kind === "group" && !!leftGroupIds?.has(recipient.id);
  return kind === "revoked" || isUnread(context, message) === false;
}
