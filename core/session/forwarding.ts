import type { ApiClient } from "../api/contract";
import { CoreError } from "../kernel/CoreError";
import {
  PreparePrivateAttachmentInputSchema,
  type PrivateAttachmentReference,
} from "../messages/attachments";
import {
  type ChatMessage,
  type ContentMessage,
  hasContent,
  type TextMessage,
} from "../messages/chatMessage";
import type { ImRecipient } from "../messages/recipient";
import { againWhenBack, isComingBack, sendThrough, untilBack } from "./comingBack";
import type { SessionController } from "./SessionController";

type MediaMessage = Exclude<ContentMessage, TextMessage>;

export interface ForwardTarget {
  /** The conversation. */
  readonly id: string;
  readonly recipient: ImRecipient;
}

export interface ForwardOptions {
  readonly api: Pick<
    ApiClient,
    | "preparePrivateImage"
    | "uploadPrivateImage"
    | "retainPrivateImage"
    | "preparePrivateAttachment"
    | "uploadPrivateAttachment"
    | "retainPrivateAttachment"
  >;
  readonly session: Pick<
    SessionController,
    | "snapshot"
    | "subscribe"
    | "messageById"
    | "sendText"
    | "sendImage"
    | "sendAttachment"
    | "supportsGroupMedia"
  >;
  readonly target: ForwardTarget;
  readonly messages: readonly ChatMessage[];
  /** Of the snapshot in which the user chose. */
  readonly scopeKey: string;
  readonly generation: number;
  readonly signal: AbortSignal;
  readonly onProgress?: ((done: number, total: number) => void) | undefined;
}

export interface ForwardResult {
  sent: number;
  failed: number;
  /** Stopped because the session or the caller moved on. */
  cancelled: boolean;
  lastError?: unknown;
}

export function isForwardableMessage(message: ChatMessage): message is ContentMessage {
  return hasContent(message) && message.status === "server-confirmed";
}

/** What can be forwarded, each message once, in the order of the chat. */
export function sortMessagesForForward(messages: readonly ChatMessage[]): ContentMessage[] {
  const chosen = new Map<string, ContentMessage>();
  for (const message of messages) {
    if (isForwardableMessage(message) && !chosen.has(message.clientMsgId)) {
      chosen.set(message.clientMsgId, message);
    }
  }
  const place = ({ sequence }: ChatMessage) => sequence || Number.MAX_SAFE_INTEGER;
  return [...chosen.values()].sort(
    (a, b) =>
      place(a) - place(b) || a.sentAtMs - b.sentAtMs || a.clientMsgId.localeCompare(b.clientMsgId),
  );
}

/**
 * Sends copies of messages to another chat, one after another. Media is uploaded anew for that chat: a
 * reference never leaves the chat it was made for.
 */
export async function forwardMessages(
  options: ForwardOptions,
  readBytes: (message: MediaMessage) => Promise<Uint8Array>,
  createUploadId: () => string,
): Promise<ForwardResult> {
  const messages = sortMessagesForForward(options.messages);
  const result: ForwardResult = { sent: 0, failed: 0, cancelled: false };
  for (const message of messages) {
    await untilBack(options.session, options.signal);
    try {
      await forwardOne(options, message, readBytes, createUploadId);
      result.sent += 1;
    } catch (failure) {
      if (!isCurrent(options)) return { ...result, cancelled: true };
      result.failed += 1;
      result.lastError = failure;
    }
    if (!isCurrent(options)) return { ...result, cancelled: true };
    options.onProgress?.(result.sent + result.failed, messages.length);
  }
  return result;
}

function isCurrent({ session, signal, scopeKey, generation }: ForwardOptions): boolean {
  const { phase, scope, generation: current } = session.snapshot;
  return (
    !signal.aborted &&
    (phase === "ready" || isComingBack(phase)) &&
    scope?.scopeKey === scopeKey &&
    current === generation
  );
}

/** The message as it is now: it may have been edited or revoked since it was chosen. */
function currentSource(options: ForwardOptions, listed: ContentMessage): ContentMessage {
  if (!isCurrent(options)) throw new CoreError("REQUEST_CANCELLED", "已取消转发。");
  const { session, scopeKey } = options;
  const source = session.messageById(listed.conversationId, listed.clientMsgId);
  const { leftGroupIds } = session.snapshot;
  if (
    !source ||
    source.scopeKey !== scopeKey ||
    source.kind !== listed.kind ||
    !isForwardableMessage(source) ||
    (source.recipient.kind === "group" && leftGroupIds?.has(source.recipient.id))
  ) {
    throw new CoreError("INVALID_MESSAGE", "原消息已不可用，请重新查看聊天。");
  }
  return source;
}

async function forwardOne(
  options: ForwardOptions,
  message: ContentMessage,
  readBytes: (message: MediaMessage) => Promise<Uint8Array>,
  createUploadId: () => string,
): Promise<void> {
  const { session, signal, target } = options;
  const source = currentSource(options, message);
  const { id: conversationId, recipient } = target;
  const send =
    source.kind === "text"
      ? () => session.sendText({ conversationId, recipient, text: source.text })
      : await againWhenBack(session, signal, () =>
          uploadMedia(options, source, readBytes, createUploadId()),
        );
  // An upload may outlive the line.
  await untilBack(session, signal);
  currentSource(options, message);
  await sendThrough(session, signal, send);
}

/** Gives what sends it. */
async function uploadMedia(
  options: ForwardOptions,
  source: MediaMessage,
  readBytes: (message: MediaMessage) => Promise<Uint8Array>,
  clientUploadId: string,
): Promise<() => Promise<unknown>> {
  const { session, target } = options;
  const { id: conversationId, recipient } = target;
  if (recipient.kind === "group" && !session.supportsGroupMedia) {
    throw new CoreError("INVALID_MESSAGE", "当前服务器暂不支持向群组转发媒体消息。");
  }
  const bytes = await readBytes(source);
  currentSource(options, source);
  const upload = {
    ...(recipient.kind === "group" ? { groupId: recipient.id } : { recipientUserId: recipient.id }),
    clientUploadId,
    byteLength: bytes.byteLength,
  };
  if (source.kind === "image") {
    const image = await uploadImage(options, upload, bytes);
    return () => session.sendImage({ conversationId, recipient, image });
  }
  const attachment = await uploadAttachment(options, upload, source.attachment, bytes);
  return () => session.sendAttachment({ conversationId, recipient, attachment });
}

type Upload = { clientUploadId: string; byteLength: number } & (
  | { groupId: string }
  | { recipientUserId: string }
);

async function uploadImage({ api, signal }: ForwardOptions, upload: Upload, bytes: Uint8Array) {
  const prepared = await api.preparePrivateImage({ ...upload, contentType: "image/webp" }, signal);
  const image = await api.uploadPrivateImage(prepared.mediaId, bytes, { signal });
  await api.retainPrivateImage(image.mediaId, signal);
  return image;
}

async function uploadAttachment(
  { api, signal }: ForwardOptions,
  upload: Upload,
  source: PrivateAttachmentReference,
  bytes: Uint8Array,
) {
  const { kind, fileName, contentType } = source;
  const sticker = source.kind === "gif" ? source.sticker : undefined;
  const input = PreparePrivateAttachmentInputSchema.parse({
    ...upload,
    kind,
    fileName,
    contentType,
    ...(sticker && { sticker }),
  });
  const prepared = await api.preparePrivateAttachment(input, signal);
  const attachment = await api.uploadPrivateAttachment(prepared.mediaId, bytes, { signal });
  await api.retainPrivateAttachment(attachment.mediaId, signal);
  return attachment;
}
