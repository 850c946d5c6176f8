import type { SafetyTarget } from "../../../core/api/safetyRecords";
import type { ChatMessage } from "../../../core/messages/chatMessage";
import { PinMessageReferenceSchema, pinnableMessage } from "../../../core/messages/pinRecords";
import type { ImRecipient } from "../../../core/messages/recipient";
import { findMessageIndexNearTime } from "../../../core/session/chat/chatSearch";
import { parseMessageCard } from "../../../core/social/contacts/shareLinks";
import type { MenuAnchor } from "./contextMenuPosition";

/** How things stand when an action starts or runs. */
export interface MessageActionContext {
  /** The chat is the page in front of the person. */
  readonly active: boolean;
  readonly ready: boolean;
  readonly generation: number;
  readonly scopeKey?: string | undefined;
  readonly conversationId: string;
  readonly ownUserId: string;
  /** In history order. */
  readonly messages: readonly ChatMessage[];
}

/** What an action was offered under; it does nothing anywhere else. */
export interface MessageActionKey {
  readonly scopeKey: string;
  readonly generation: number;
  readonly conversationId: string;
  readonly sentAtMs: number;
}

/** The open menu: its message, and the bubble's place within the chat. */
export interface MessageMenuTarget {
  readonly messageId: string;
  readonly sentAtMs: number;
  readonly anchor: MenuAnchor;
  readonly containerWidth: number;
  readonly containerHeight: number;
}

/** Confirmed messages, and own ones that failed. */
export function nativeMessageHasActions(message: ChatMessage, ownUserId: string): boolean {
  const { kind, status, senderId } = message;
  if (kind === "system" || kind === "revoked") return false;
  if (status === "server-confirmed") return true;
  return status === "failed" && senderId === ownUserId && kind !== "unsupported";
}

export function findMessageNearTime(
  messages: readonly ChatMessage[],
  sentAtMs: number | undefined,
  accepts: (message: ChatMessage) => boolean,
): ChatMessage | undefined {
  return messages[findMessageIndexNearTime(messages, sentAtMs, accepts)];
}

/** The message as it is now, if the action may still run on it. */
export function nativeMessageActionTarget(
  context: MessageActionContext,
  key: MessageActionKey,
  clientMsgId: string,
): ChatMessage | undefined {
  const isSamePlace =
    key.scopeKey !== "" &&
    context.scopeKey === key.scopeKey &&
    context.generation === key.generation &&
    context.conversationId === key.conversationId;
  if (!context.active || !context.ready || !isSamePlace) return undefined;
  return findMessageNearTime(
    context.messages,
    key.sentAtMs,
    (message) =>
      message.clientMsgId === clientMsgId &&
      message.scopeKey === key.scopeKey &&
      message.conversationId === key.conversationId &&
      nativeMessageHasActions(message, context.ownUserId),
  );
}

export function nativeMessageCanEdit(
  message: ChatMessage | undefined,
  ownUserId: string,
  messageMutationProtocol: number | undefined,
): boolean {
  return (
    messageMutationProtocol === 1 &&
    message?.kind === "text" &&
    !parseMessageCard(message.text) &&
    message.senderId === ownUserId &&
    message.status === "server-confirmed" &&
    Boolean(message.serverMsgId && message.sequence)
  );
}

/** What a report of the message names; undefined for own messages and those the server can't find. */
export function nativeMessageReportTarget(
  message: ChatMessage,
  ownUserId: string,
  conversation: { readonly conversationId: string; readonly recipient: ImRecipient },
): SafetyTarget | undefined {
  const isReportable =
    message.senderId !== ownUserId &&
    message.conversationId === conversation.conversationId &&
    pinnableMessage(message);
  if (!isReportable) return undefined;
  const { clientMsgId, serverMsgId, sequence } = message;
  const reference = PinMessageReferenceSchema.safeParse({ clientMsgId, serverMsgId, sequence });
  if (!reference.success) return undefined;
  return { kind: "message", conversation: { ...conversation }, message: reference.data };
}

/** Copies the text as it is now, not as it was when the menu opened. */
export async function copyNativeMessageText(
  key: MessageActionKey,
  clientMsgId: string,
  readContext: () => MessageActionContext,
  writeText: (text: string) => Promise<boolean>,
): Promise<"copied" | "failed" | "unavailable"> {
  const target = nativeMessageActionTarget(readContext(), key, clientMsgId);
  if (target?.kind !== "text") return "unavailable";
  try {
    return (await writeText(target.text)) ? "copied" : "failed";
  } catch {
    return "failed";
  }
}
