import type { ChatMessage } from "../../../core/messages/chatMessage";
import { findSnapshotConversation } from "../../../core/messages/chats/snapshotConversations";
import {
  findHistoryMessage,
  isCanonicalHistory,
} from "../../../core/messages/history/sessionHistory";
import type { NotificationIdentity } from "../../../core/notifications/identity";
import type { SessionSnapshot } from "../../../core/session/state/SessionSnapshot";
import { isBeforeUnread, isInRow } from "./notificationContext";

type Snapshot = Pick<
  SessionSnapshot,
  "phase" | "scope" | "generation" | "conversations" | "messages" | "leftGroupIds"
>;

/**
 * Whether the person has read a message, here or elsewhere, or can't any more: it was taken back, or its group was left.
 * One that is not loaded counts as unread.
 */
export function notificationMessageIsRead(
  { phase, scope, generation, conversations, messages, leftGroupIds }: Snapshot,
  target: NotificationIdentity,
  userId: string,
): boolean {
  const isHere = scope?.scopeKey === target.scopeKey && generation === target.generation;
  if (phase !== "ready" || !isHere) return false;
  const conversation = findSnapshotConversation(conversations, target.conversationId);
  const latest = conversation?.latestMessage;
  const message =
    latest?.clientMsgId === target.clientMsgId ? latest : loadedMessage(messages, target);
  if (message?.scopeKey !== target.scopeKey || message.status !== "server-confirmed") return false;
  const { kind, recipient } = message;
  if (!conversation) return recipient.kind === "group" && !!leftGroupIds?.has(recipient.id);
  if (kind === "revoked") return true;
  // What is loaded has come since the chat was cleared, and brings its row back a moment later.
  return (
    !conversation.historyCleared &&
    isInRow(conversation, message) &&
    isBeforeUnread(messages, conversation, message, userId)
  );
}

function loadedMessage(
  messages: readonly ChatMessage[],
  target: NotificationIdentity,
): ChatMessage | undefined {
  if (isCanonicalHistory(messages)) return findHistoryMessage(messages, target);
  return messages.find(
    ({ conversationId, clientMsgId }) =>
      conversationId === target.conversationId && clientMsgId === target.clientMsgId,
  );
}
