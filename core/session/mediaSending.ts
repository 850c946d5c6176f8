/*
 * Sends images and attachments through one shared path, with a `MediaKind` supplying what differs
 * between them. A new message is created by the service from the caller's input and compared with
 * that input; a retry starts from the failed message in the loaded history. Both then meet in
 * `sendExisting`, which checks the target and the sender once more and hands the message to
 * `sendTracked`. A session lease taken at the start is carried through each await, so that work
 * begun for one account is not continued for another.
 */
import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import {
  type PrivateAttachmentReference,
  PrivateAttachmentReferenceSchema,
} from "../messages/attachments";
import {
  type AttachmentMessage,
  AttachmentMessageSchema,
  type ChatMessage,
  type ImageMessage,
  ImageMessageSchema,
} from "../messages/chatMessage";
import { ConversationIdSchema } from "../messages/chats/ConversationSummary";
import { findSnapshotConversation } from "../messages/chats/snapshotConversations";
import { findHistoryMessage } from "../messages/history/sessionHistory";
import { type PrivateImageReference, PrivateImageReferenceSchema } from "../messages/images";
import {
  type PrivateMediaContext,
  samePrivateAttachmentReference,
  samePrivateImageReference,
  validatePrivateAttachmentReference,
  validatePrivateImageReference,
} from "../messages/mediaPayloads";
import { type ImRecipient, ImRecipientSchema, sameRecipient } from "../messages/recipient";
import { assertGroupMediaWritable } from "./sendChecks";
import type { ImClient, SendAttachmentInput, SendImageInput } from "./state/ImClient";
import type { SessionCore } from "./state/SessionCore";
import { type SendTexts, sendTracked } from "./trackedSend";

/**
 * Inputs and messages both have these two fields, so `assertTarget` can check either.
 */
interface MediaTarget {
  readonly conversationId: string;
  readonly recipient: ImRecipient;
}

/** What images and attachments do each in their own way. */
interface MediaKind<Message extends ImageMessage | AttachmentMessage, Input extends MediaTarget> {
  readonly parseInput: (input: unknown) => Input;
  /**
   * Used on what the service created and on what a caller passes for a retry; neither is used
   * unparsed.
   */
  readonly parseMessage: (message: unknown) => Message;
  /**
   * Accepts undefined, so that the result of a history lookup can be tested directly.
   */
  readonly isKind: (message: ChatMessage | undefined) => message is Message;
  readonly reference: (
    media: Input | Message,
  ) => PrivateImageReference | PrivateAttachmentReference;
  /**
   * The result is not used: a reference that does not fit has to be refused by throwing.
   */
  readonly validate: (reference: unknown, context: PrivateMediaContext) => unknown;
  readonly same: (a: unknown, b: unknown) => boolean;
  readonly create: (im: ImClient, input: Input) => Promise<Message>;
  readonly send: (im: ImClient, message: Message) => Promise<ChatMessage>;
  /**
   * The `SendTexts` go on to `sendTracked`; the four added here belong to the checks in this
   * module.
   */
  readonly texts: SendTexts & {
    readonly foreignTarget: string;
    readonly createdOther: string;
    readonly foreignSender: string;
    readonly notFailed: string;
  };
}

const target = { conversationId: ConversationIdSchema, recipient: ImRecipientSchema };
/**
 * `strict` refuses unknown keys, so an input with extra fields fails here instead of reaching the
 * service.
 */
const SendImageSchema = z.object({ ...target, image: PrivateImageReferenceSchema }).strict();
const SendAttachmentSchema = z
  .object({ ...target, attachment: PrivateAttachmentReferenceSchema })
  .strict();

export const IMAGE: MediaKind<ImageMessage, SendImageInput> = {
  parseInput: (input) => SendImageSchema.parse(input),
  parseMessage: (message) => ImageMessageSchema.parse(message),
  isKind: (message): message is ImageMessage => message?.kind === "image",
  reference: ({ image }) => image,
  validate: validatePrivateImageReference,
  same: samePrivateImageReference,
  create: (im, input) => im.createImageMessage(input),
  send: (im, message) => im.sendImage(message),
  texts: {
    uncertain: "上次图片发送结果尚未确认，请等待通讯服务返回。",
    busy: "正在发送此图片，请等待当前操作完成。",
    unconfirmed: "发送结果未确认原图片消息。",
    missing: "发送结果未包含原图片消息。",
    foreignTarget: "图片目标必须是当前账号已加载的同一会话。",
    createdOther: "创建的图片消息与发送目标不一致。",
    foreignSender: "图片不属于当前发送账号。",
    notFailed: "只能重试当前会话中发送失败的原图片消息。",
  },
};

export const ATTACHMENT: MediaKind<AttachmentMessage, SendAttachmentInput> = {
  parseInput: (input) => SendAttachmentSchema.parse(input),
  parseMessage: (message) => AttachmentMessageSchema.parse(message),
  isKind: (message): message is AttachmentMessage => message?.kind === "attachment",
  reference: ({ attachment }) => attachment,
  validate: validatePrivateAttachmentReference,
  same: samePrivateAttachmentReference,
  create: (im, input) => im.createAttachmentMessage(input),
  send: (im, message) => im.sendAttachment(message),
  texts: {
    uncertain: "上次附件发送结果尚未确认，请等待通讯服务返回。",
    busy: "正在发送此附件，请等待当前操作完成。",
    unconfirmed: "发送结果未确认原附件消息。",
    missing: "发送结果未包含原附件消息。",
    foreignTarget: "附件目标必须是当前账号已加载的同一会话。",
    createdOther: "创建的附件消息与发送目标不一致。",
    foreignSender: "附件不属于当前发送账号。",
    notFailed: "只能重试当前会话中发送失败的原附件消息。",
  },
};

/** Sends media that the home server already holds: the message carries only the reference to it. */
export async function sendMedia<
  Message extends ImageMessage | AttachmentMessage,
  Input extends MediaTarget,
>(core: SessionCore, kind: MediaKind<Message, Input>, given: Input): Promise<ChatMessage> {
  const lease = core.requireReady();
  const input = kind.parseInput(given);
  // Comes before the creation, so no message is created for a chat that is not loaded or does not
  // match its recipient.
  await assertTarget(core, lease, kind, input);
  const created = kind.parseMessage(await core.run(lease, () => kind.create(core.im, input)));
  // The service's message must be exactly what was asked for: same account, sender, chat,
  // recipient and media. If it names another chat, for example, it is refused before anything is
  // sent.
  if (
    created.scopeKey !== lease.scope.scopeKey ||
    created.senderId !== core.ownOpenImUserId ||
    created.conversationId !== input.conversationId ||
    !sameRecipient(created.recipient, input.recipient) ||
    !kind.same(kind.reference(created), kind.reference(input))
  ) {
    throw new CoreError("INVALID_MESSAGE", kind.texts.createdOther);
  }
  return sendExisting(core, lease, kind, created);
}

/**
 * Sends a failed message again without creating a new one, so it keeps its identity in the
 * history.
 */
export async function retryMedia<
  Message extends ImageMessage | AttachmentMessage,
  Input extends MediaTarget,
>(core: SessionCore, kind: MediaKind<Message, Input>, given: Message): Promise<ChatMessage> {
  const lease = core.requireReady();
  const message = kind.parseMessage(given);
  // A message of another account is not even looked up; it ends in the same error as one that is
  // not loaded.
  const stored =
    message.scopeKey === lease.scope.scopeKey
      ? findHistoryMessage(core.current.messages, message)
      : undefined;
  // Only a stored message that has failed may be retried. One that is still being sent or already
  // confirmed is refused, and so is a copy with a different media reference.
  if (
    !kind.isKind(stored) ||
    stored.status !== "failed" ||
    !kind.same(kind.reference(stored), kind.reference(message))
  ) {
    throw new CoreError("INVALID_MESSAGE", kind.texts.notFailed);
  }
  // Sends the stored message, not the caller's copy, which served only to find and compare it.
  return sendExisting(core, lease, kind, stored);
}

async function sendExisting<
  Message extends ImageMessage | AttachmentMessage,
  Input extends MediaTarget,
>(
  core: SessionCore,
  lease: SessionLease,
  kind: MediaKind<Message, Input>,
  message: Message,
): Promise<ChatMessage> {
  // `sendMedia` has awaited the service in the meantime, so the session may no longer be ready
  // under this lease.
  core.assertReady(lease);
  // Repeats the check that `sendMedia` made, because the chat list may have changed while the
  // message was being created.
  await assertTarget(core, lease, kind, message);
  if (message.scopeKey !== lease.scope.scopeKey || message.senderId !== core.ownOpenImUserId) {
    throw new CoreError("INVALID_MESSAGE", kind.texts.foreignSender);
  }
  return sendTracked(core, lease, message, kind.texts, (sending) => kind.send(core.im, sending));
}

/** The media was uploaded for this very chat, and the account may send there now. */
async function assertTarget<
  Message extends ImageMessage | AttachmentMessage,
  Input extends MediaTarget,
>(
  core: SessionCore,
  lease: SessionLease,
  kind: MediaKind<Message, Input>,
  media: Input | Message,
): Promise<void> {
  const ownUserId = core.ownOpenImUserId ?? "";
  const { conversationId, recipient } = media;
  const reference = kind.reference(media);
  const { instanceId } = lease.scope;
  // Sender and own user are the same here, since this module only handles outgoing media.
  kind.validate(reference, { instanceId, ownUserId, senderId: ownUserId, recipient });
  const conversation = findSnapshotConversation(core.current.conversations, conversationId);
  // A loaded chat with the right id is not enough: its recipient must be the one the media is
  // meant for.
  if (!conversation || !sameRecipient(conversation.recipient, recipient)) {
    throw new CoreError("INVALID_MESSAGE", kind.texts.foreignTarget);
  }
  // Awaited last, after the checks that can refuse the media at once.
  await assertGroupMediaWritable(core, lease, reference);
}
