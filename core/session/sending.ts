import { z } from "zod";
import { CoreError, isOpenImDuplicateKey } from "../kernel/CoreError";
import { boundedText } from "../kernel/fields";
import { MAX_TEXT_LENGTH } from "../kernel/limits";
import type { SessionLease } from "../kernel/SessionScope";
import {
  type AttachmentMessage,
  type ChatMessage,
  type ImageMessage,
  type TextMessage,
  TextMessageSchema,
} from "../messages/chatMessage";
import { ConversationIdSchema } from "../messages/chats/ConversationSummary";
import { findHistoryMessage } from "../messages/history/sessionHistory";
import { GroupMentionsSchema, sameGroupMentions } from "../messages/mentionRecords";
import { ImRecipientSchema, sameRecipient } from "../messages/recipient";
import { ReplyReferenceSchema, sameReplyReference } from "../messages/replyReference";
import { ATTACHMENT, IMAGE, retryMedia, sendMedia } from "./mediaSending";
import { assertGroupWritable, assertMentionsWritable, validatedReply } from "./sendChecks";
import { sendKey } from "./state/ConnectionState";
import type { SendAttachmentInput, SendImageInput, SendTextInput } from "./state/ImClient";
import { removeDeletedMessages } from "./state/removals";
import type { SessionCore } from "./state/SessionCore";
import { sendTracked } from "./trackedSend";

const SendTextSchema = z
  .object({
    conversationId: ConversationIdSchema,
    recipient: ImRecipientSchema,
    text: boundedText(1, MAX_TEXT_LENGTH).refine((text) => text.trim() !== ""),
    replyTo: ReplyReferenceSchema.optional(),
    mentions: GroupMentionsSchema.optional(),
  })
  .strict();

const TEXTS = {
  uncertain: "上次文字发送结果尚未确认，请等待通讯服务返回。",
  busy: "正在发送此文字消息，请等待当前操作完成。",
  unconfirmed: "发送结果未确认原消息。",
  missing: "发送结果未包含原消息。",
};

export async function sendText(
  core: SessionCore,
  given: SendTextInput,
  onCreated?: (clientMsgId: string) => void,
  beforeSubmit?: () => void,
): Promise<ChatMessage> {
  const lease = core.requireReady();
  const input = SendTextSchema.parse(given);
  const { conversationId, recipient, text, mentions } = input;
  const quote = (reply: SendTextInput["replyTo"]) =>
    validatedReply(core, lease, conversationId, recipient, reply);
  const replyTo = quote(input.replyTo);
  const draft = { ...input, ...(replyTo && { replyTo }) };
  const created = TextMessageSchema.parse(
    await core.run(lease, () => core.im.createTextMessage(draft)),
  );
  // The quoted message may have changed meanwhile.
  quote(replyTo);
  if (
    created.scopeKey !== lease.scope.scopeKey ||
    created.senderId !== core.ownOpenImUserId ||
    created.conversationId !== conversationId ||
    created.text !== text ||
    !sameRecipient(created.recipient, recipient) ||
    !sameReplyReference(created.replyTo, replyTo) ||
    !sameGroupMentions(created.mentions, mentions)
  ) {
    throw new CoreError("INVALID_MESSAGE", "创建的消息与发送目标不一致。");
  }
  onCreated?.(created.clientMsgId);
  return sendExisting(core, lease, created, beforeSubmit);
}

export async function retryText(core: SessionCore, given: TextMessage): Promise<ChatMessage> {
  const lease = core.requireReady();
  const stored = findHistoryMessage(core.current.messages, TextMessageSchema.parse(given));
  if (stored?.kind !== "text" || stored.status !== "failed") {
    throw new CoreError("INVALID_MESSAGE", "只能重试当前会话中发送失败的消息。");
  }
  const { conversationId, clientMsgId, recipient, text, mentions, replyTo } = stored;
  const isQuoteGone = replyTo !== undefined && replyTo.state !== "available";
  const isOpen = core.connection.pendingSends.has(sendKey(stored));
  if (!isQuoteGone || isOpen) return sendExisting(core, lease, stored);
  // A message keeps its quote for good, and the service refuses this one: the text goes alone, as a new message.
  const draft = { conversationId, recipient, text, ...(mentions && { mentions }) };
  return sendText(core, draft, undefined, () => {
    removeDeletedMessages(core, lease, [{ conversationId, clientMsgId }]);
    core.im.discardMessages?.(conversationId, [clientMsgId]).catch(() => undefined);
  });
}

async function sendExisting(
  core: SessionCore,
  lease: SessionLease,
  message: TextMessage,
  beforeSubmit?: () => void,
): Promise<ChatMessage> {
  const { recipient, mentions } = message;
  core.assertReady(lease);
  return sendTracked(core, lease, message, TEXTS, async (sending) => {
    beforeSubmit?.();
    // The mention check reads the group's rights too. On a bad line the message need not wait for it to be kept.
    const permission = mentions
      ? assertMentionsWritable(core, lease, recipient, mentions)
      : assertGroupWritable(core, lease, recipient);
    permission.catch(() => undefined);
    try {
      return await core.im.sendText(sending, permission);
    } catch (failure) {
      const mentionsAll = mentions?.some(({ kind }) => kind === "all");
      if (!mentionsAll || !isOpenImDuplicateKey(failure)) throw failure;
      // The service counts mentions of everyone, and may have counted this very message.
      throw new CoreError(
        "IM_FAILURE",
        "发送结果待核对。你在同一群内每分钟可提及所有人一次，请先查看群消息再重试。",
      );
    }
  });
}

export function sendImage(core: SessionCore, input: SendImageInput): Promise<ChatMessage> {
  return sendMedia(core, IMAGE, input);
}

export function retryImage(core: SessionCore, message: ImageMessage): Promise<ChatMessage> {
  return retryMedia(core, IMAGE, message);
}

export function sendAttachment(
  core: SessionCore,
  input: SendAttachmentInput,
): Promise<ChatMessage> {
  return sendMedia(core, ATTACHMENT, input);
}

export function retryAttachment(
  core: SessionCore,
  message: AttachmentMessage,
): Promise<ChatMessage> {
  return retryMedia(core, ATTACHMENT, message);
}
