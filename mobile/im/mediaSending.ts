import type { PrivateAttachmentReference } from "../../core/messages/attachments";
import {
  type AttachmentMessage,
  AttachmentMessageSchema,
  type ChatMessage,
  type ImageMessage,
  ImageMessageSchema,
} from "../../core/messages/chatMessage";
import type { PrivateImageReference } from "../../core/messages/images";
import {
  type PrivateMediaContext,
  privateAttachmentExtension,
  privateImageExtension,
  samePrivateAttachmentReference,
  samePrivateImageReference,
  validatePrivateAttachmentReference,
  validatePrivateImageReference,
} from "../../core/messages/mediaPayloads";
import { type ImRecipient, sameRecipient } from "../../core/messages/recipient";
import type { OpenImMessage } from "../../core/openim/library/records";
import type { SendAttachmentInput, SendImageInput } from "../../core/session/state/ImClient";
import { findRawMessage, normalizeMessage } from "./messages";
import {
  createdRecord,
  finishSending,
  isSameSent,
  nativeSend,
  provisionalRecord,
  rememberPending,
} from "./sending";
import type { AdapterCore } from "./state/AdapterCore";

type MediaMessage = ImageMessage | AttachmentMessage;
type Reference = PrivateImageReference | PrivateAttachmentReference;

/** What images and attachments do apart: everything else is one way of sending. */
interface MediaKind<Message extends MediaMessage, Media extends Reference> {
  kind: Message["kind"];
  description: string;
  extension: (reference: Media) => string;
  validate: (reference: Media, context: PrivateMediaContext) => Media;
  isSame: (a: Media, b: Media) => boolean;
  parse: (message: Message) => Message;
  reference: (message: Message) => Media;
  texts: {
    notOpen: string;
    createdOther: string;
    createdInvalid: string;
    notRemembered: string;
    changed: string;
    unconfirmed: string;
    wrongKind: string;
  };
}

const IMAGE: MediaKind<ImageMessage, PrivateImageReference> = {
  kind: "image",
  description: "[图片]",
  extension: privateImageExtension,
  validate: validatePrivateImageReference,
  isSame: samePrivateImageReference,
  parse: (message) => ImageMessageSchema.parse(message),
  reference: (message) => message.image,
  texts: {
    notOpen: "请先打开图片发送目标会话。",
    createdOther: "创建的图片消息与输入不一致。",
    createdInvalid: "创建的图片消息已失效。",
    notRemembered: "待发送图片不属于当前账号的原消息。",
    changed: "原图片消息已变化，无法重试。",
    unconfirmed: "尚未取得原图片消息的服务器确认。",
    wrongKind: "图片确认类型无效。",
  },
};

const ATTACHMENT: MediaKind<AttachmentMessage, PrivateAttachmentReference> = {
  kind: "attachment",
  description: "[附件]",
  extension: privateAttachmentExtension,
  validate: validatePrivateAttachmentReference,
  isSame: samePrivateAttachmentReference,
  parse: (message) => AttachmentMessageSchema.parse(message),
  reference: (message) => message.attachment,
  texts: {
    notOpen: "请先打开附件发送目标会话。",
    createdOther: "创建的附件消息与输入不一致。",
    createdInvalid: "创建的附件消息已失效。",
    notRemembered: "待发送附件不属于当前账号的原消息。",
    changed: "原附件消息已变化，无法重试。",
    unconfirmed: "尚未取得原附件消息的服务器确认。",
    wrongKind: "附件确认类型无效。",
  },
};

export function createImageMessage(core: AdapterCore, { image, ...chat }: SendImageInput) {
  return createMedia(core, IMAGE, chat, image);
}

export function createAttachmentMessage(
  core: AdapterCore,
  { attachment, ...chat }: SendAttachmentInput,
) {
  return createMedia(core, ATTACHMENT, chat, attachment);
}

export function sendImage(core: AdapterCore, message: ImageMessage): Promise<ChatMessage> {
  return sendMedia(core, IMAGE, message);
}

export function sendAttachment(
  core: AdapterCore,
  message: AttachmentMessage,
): Promise<ChatMessage> {
  return sendMedia(core, ATTACHMENT, message);
}

async function createMedia<Message extends MediaMessage, Media extends Reference>(
  core: AdapterCore,
  media: MediaKind<Message, Media>,
  { conversationId, recipient }: { conversationId: string; recipient: ImRecipient },
  given: Media,
): Promise<Message> {
  const { sdk, generation, imUserId } = core.requireSession();
  const reference = ownReference(core, media, given, recipient);
  const opened = core.known.recipients.get(conversationId);
  if (!opened || !sameRecipient(opened, recipient)) throw new Error(media.texts.notOpen);

  const created = await core.nativeCall(() =>
    sdk.createCustomMessage({
      data: JSON.stringify(reference),
      extension: media.extension(reference),
      description: media.description,
    }),
  );
  core.assertCurrent(generation);
  const raw = createdRecord(core, created, conversationId);
  const message = normalizeMessage(core, provisionalRecord(raw, recipient), conversationId, {
    remember: false,
  });
  const isAsked =
    isOfKind(media, message) &&
    message.senderId === imUserId &&
    media.isSame(media.reference(message), reference);
  if (!isAsked) throw new Error(media.texts.createdOther);
  const pending = rememberPending(core, raw, message);
  if (!isOfKind(media, pending)) throw new Error(media.texts.createdInvalid);
  return pending;
}

function ownReference<Message extends MediaMessage, Media extends Reference>(
  core: AdapterCore,
  media: MediaKind<Message, Media>,
  reference: Media,
  recipient: ImRecipient,
): Media {
  const { scope, imUserId } = core.requireSession();
  const checked = media.validate(reference, {
    instanceId: scope.instanceId,
    ownUserId: imUserId,
    senderId: imUserId,
    recipient,
  });
  const hasGroupMedia = core.admissionSession?.capabilities?.groupMediaProtocol === 1;
  if (checked.schemaVersion === 2 && !hasGroupMedia) throw new Error("此服务器尚未开放群媒体。");
  return checked;
}

async function sendMedia<Message extends MediaMessage, Media extends Reference>(
  core: AdapterCore,
  media: MediaKind<Message, Media>,
  input: Message,
): Promise<ChatMessage> {
  const { scope, generation } = core.requireSession();
  const message = media.parse(input);
  ownReference(core, media, media.reference(message), message.recipient);
  const { conversationId, clientMsgId } = message;
  const isSameMedia = (other: ChatMessage | undefined): other is Message =>
    other !== undefined &&
    isOfKind(media, other) &&
    isSameSent(core, other, message) &&
    media.isSame(media.reference(other), media.reference(message));
  const isRemembered =
    message.scopeKey === scope.scopeKey &&
    isSameMedia(core.known.messageState.get(conversationId, clientMsgId));
  if (!isRemembered) throw new Error(media.texts.notRemembered);

  const raw = core.known.rawMessages.get(clientMsgId) ?? (await findFailed());
  core.assertCurrent(generation);
  const sent = await nativeSend(core, message, raw);
  core.assertCurrent(generation);
  const confirmed = normalizeMessage(core, sent, conversationId, { remember: false });
  const isConfirmed =
    confirmed.status === "server-confirmed" &&
    (isSameMedia(confirmed) ||
      (confirmed.kind === "revoked" && isSameSent(core, confirmed, message)));
  if (!isConfirmed) throw new Error(media.texts.unconfirmed);
  const stored = finishSending(core, confirmed);
  if (!isOfKind(media, stored) && stored.kind !== "revoked") throw new Error(media.texts.wrongKind);
  return stored;

  /** After a restart the library itself still has the message that failed. */
  async function findFailed(): Promise<OpenImMessage> {
    const found = await findRawMessage(core, conversationId, clientMsgId);
    if (!isSameMedia(found.message) || found.message.status !== "failed") {
      throw new Error(media.texts.changed);
    }
    core.known.rawMessages.set(clientMsgId, found.raw);
    return found.raw;
  }
}

function isOfKind<Message extends MediaMessage, Media extends Reference>(
  media: MediaKind<Message, Media>,
  message: ChatMessage,
): message is Message {
  return message.kind === media.kind;
}
