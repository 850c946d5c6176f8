import { jsonKey } from "../../../lib/jsonKey";
import { CoreError } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import type { ChatMessage } from "../../messages/chatMessage";
import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../../messages/chats/snapshotConversations";
import { mergeNormalizedMessages } from "../../messages/history/historyOrder";
import { projectHistoryRows } from "../../messages/history/sessionHistory";
import { privateMediaMatches } from "../../messages/mediaPayloads";
import { sameRecipient } from "../../messages/recipient";
import type { ReplyReference } from "../../messages/replyReference";
import type { SessionCore } from "./SessionCore";

/** The message as this account may see it, or undefined when it is hidden. */
export function visibleHistoryMessage(
  core: SessionCore,
  message: ChatMessage,
): ChatMessage | undefined {
  const { recipient, status } = message;
  // What the person writes shows at once; what the account may read there is found out meanwhile.
  const isBeingWritten = status !== "server-confirmed" && !core.groupHistory.isKnown(recipient);
  if (!isBeingWritten && !core.groupHistory.allows(recipient, message)) return undefined;
  if (isDeleted(core, message)) return undefined;
  // What is still on its way was written after the clearing.
  if (status === "server-confirmed" && isWithinClearedHistory(core, message)) {
    return undefined;
  }
  if (message.kind !== "text" || message.replyTo?.state !== "available") return message;
  const reply = message.replyTo;
  const readable =
    core.groupHistory.allows(message.recipient, reply) &&
    !isDeleted(core, reply) &&
    !isWithinClearedHistory(core, reply);
  return readable ? message : { ...message, replyTo: withoutText(reply) };
}

function withoutText(reply: Extract<ReplyReference, { state: "available" }>): ReplyReference {
  const { text: _text, ...identity } = reply;
  return { ...identity, state: "unavailable" };
}

interface PlacedMessage {
  readonly conversationId: string;
  readonly clientMsgId: string;
  readonly sequence?: number | undefined;
}

function isDeleted(core: SessionCore, message: PlacedMessage): boolean {
  const deleted = core.connection.deletedMessages.get(message.conversationId);
  return deleted?.has(message.clientMsgId) ?? false;
}

/** A message whose sequence is not known yet (0 or absent) was never cleared. */
export function isWithinClearedHistory(
  core: SessionCore,
  { conversationId, sequence = 0 }: Pick<PlacedMessage, "conversationId" | "sequence">,
): boolean {
  const through = core.connection.clearedThroughSequence.get(conversationId) ?? 0;
  return sequence > 0 && sequence <= through;
}

/** The list as it may be shown; the same list when nothing in it changes. */
export function projectStoredMessages(
  core: SessionCore,
  messages: readonly ChatMessage[],
): readonly ChatMessage[] {
  const { revocations } = core.connection;
  return projectHistoryRows(messages, (message) => {
    const visible = visibleHistoryMessage(core, message);
    return visible && revocations.redactNormalized(visible);
  });
}

/** Refuses private media that does not belong to this account and its chat. */
export function validateImageScope(
  core: SessionCore,
  lease: SessionLease,
  message: ChatMessage,
): void {
  if (message.kind !== "image" && message.kind !== "attachment") return;
  const conversation = findSnapshotConversation(core.current.conversations, message.conversationId);
  if (conversation && !sameRecipient(conversation.recipient, message.recipient)) {
    throw new CoreError("INVALID_MESSAGE", "媒体消息不属于原始会话。");
  }
  const context = {
    instanceId: lease.scope.instanceId,
    ownUserId: core.ownOpenImUserId ?? "",
    senderId: message.senderId,
    recipient: message.recipient,
  };
  const isImage = message.kind === "image";
  if (privateMediaMatches(isImage ? message.image : message.attachment, context)) return;
  throw new CoreError(
    "INVALID_MESSAGE",
    isImage ? "图片引用不属于当前实例账号与会话。" : "附件引用不属于当前实例账号与会话。",
  );
}

export interface RowContext {
  /** Confirmed edits of the loaded messages, which a reported row may not know yet. */
  readonly edits?: ReadonlyMap<string, ChatMessage> | undefined;
  /** The row that this one follows; the loaded one when not given. */
  readonly previous?: ConversationSummary | undefined;
}

/** The row with its latest message visible, edited and redacted; the same row when nothing changes. */
export function redactConversation(
  core: SessionCore,
  row: ConversationSummary,
  {
    edits,
    previous = findSnapshotConversation(core.current.conversations, row.id),
  }: RowContext = {},
): ConversationSummary {
  if (!row.latestMessage) return withoutLatestMessage(core, row, previous);
  const { revocations } = core.connection;
  let latest = applyKnownEdit(row.latestMessage, previous?.latestMessage);
  latest = applyKnownEdit(latest, edits?.get(jsonKey(row.id, latest.clientMsgId)));
  const visible = visibleHistoryMessage(core, latest);
  if (!visible) {
    const cleared =
      previous?.historyCleared ||
      isWithinClearedHistory(core, { ...latest, conversationId: row.id });
    const { latestMessage: _hidden, ...rest } = row;
    return cleared ? { ...rest, historyCleared: true, unreadCount: 0 } : rest;
  }
  const redacted = revocations.redactNormalized(visible);
  const endsClearing =
    row.historyCleared !== false &&
    (row.historyCleared !== undefined || !!previous?.historyCleared);
  if (redacted === row.latestMessage && !endsClearing) return row;
  return endsClearing
    ? { ...row, latestMessage: redacted, historyCleared: false }
    : { ...row, latestMessage: redacted };
}

function withoutLatestMessage(
  core: SessionCore,
  row: ConversationSummary,
  previous: ConversationSummary | undefined,
): ConversationSummary {
  const kept = previous?.latestMessage;
  if (row.historyCleared && row.clearedThroughSequence !== undefined && previous && kept) {
    const visible = isWithinClearedHistory(core, kept)
      ? undefined
      : visibleHistoryMessage(core, kept);
    // Written after the boundary: the clearing did not reach it.
    if (visible) {
      return {
        ...row,
        historyCleared: false,
        latestMessage: core.connection.revocations.redactNormalized(visible),
        unreadCount: previous.unreadCount,
      };
    }
  }
  if (!previous?.historyCleared || (row.historyCleared && row.unreadCount === 0)) return row;
  return { ...row, historyCleared: true, unreadCount: 0 };
}

/** The message with a newer confirmed edit of itself, when the candidate is one. */
export function applyKnownEdit(
  message: ChatMessage,
  candidate: ChatMessage | undefined,
): ChatMessage {
  if (
    candidate?.kind !== "text" ||
    message.kind !== "text" ||
    candidate.status !== "server-confirmed" ||
    (candidate.editRevision ?? 0) <= (message.editRevision ?? 0) ||
    candidate.scopeKey !== message.scopeKey ||
    candidate.conversationId !== message.conversationId ||
    candidate.clientMsgId !== message.clientMsgId ||
    candidate.senderId !== message.senderId ||
    (message.serverMsgId !== undefined && candidate.serverMsgId !== message.serverMsgId)
  ) {
    return message;
  }
  return mergeNormalizedMessages([message], [candidate])[0] ?? message;
}
