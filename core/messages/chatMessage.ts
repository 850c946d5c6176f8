import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { countNumber, idText, positiveTimeMs, timeMs } from "../kernel/fields";
import { MAX_TEXT_LENGTH } from "../kernel/limits";
import { PrivateAttachmentReferenceSchema } from "./attachments";
import { PrivateImageReferenceSchema } from "./images";
import { type GroupMention, GroupMentionsSchema, sameGroupMentions } from "./mentionRecords";
import { conversationIdText, scopeKeyText, senderNameText, sequenceNumber } from "./messageFields";
import { type ImRecipient, ImRecipientSchema, sameRecipient } from "./recipient";
import {
  type AvailableReplyReference,
  quotedText,
  type ReplyReference,
  ReplyReferenceSchema,
  sameReplyIdentity,
} from "./replyReference";
import { SYSTEM_MESSAGE_LABELS, SystemMessageEventSchema } from "./systemMessages";

export const REVOKED_MESSAGE_LABEL = "消息已撤回";

const commonFields = {
  scopeKey: scopeKeyText,
  conversationId: conversationIdText,
  clientMsgId: idText,
  serverMsgId: idText.optional(),
  senderId: idText,
  senderName: senderNameText.optional(),
  recipient: ImRecipientSchema,
  /** Sorts the messages; people see the `shownTime`. */
  sentAtMs: timeMs,
  arrivedAtMs: positiveTimeMs.optional(),
  sequence: sequenceNumber.optional(),
  status: z.enum(["pending", "sending", "server-confirmed", "failed"]),
  isRead: z.boolean().optional(),
  readAtMs: positiveTimeMs.optional(),
  editRevision: countNumber.optional(),
  editedAtMs: positiveTimeMs.optional(),
  editOperationId: idText.optional(),
};

export const TextMessageSchema = z
  .object({
    ...commonFields,
    kind: z.literal("text"),
    text: z.string().min(1).max(MAX_TEXT_LENGTH),
    replyTo: ReplyReferenceSchema.optional(),
    mentions: GroupMentionsSchema.optional(),
  })
  .strict()
  .refine((message) => !message.mentions || message.recipient.kind === "group", {
    message: "提及消息只能发送到群组。",
  });

export const ImageMessageSchema = z
  .object({ ...commonFields, kind: z.literal("image"), image: PrivateImageReferenceSchema })
  .strict()
  .refine((message) => mediaFitsMessage(message.image, message));

export const AttachmentMessageSchema = z
  .object({
    ...commonFields,
    kind: z.literal("attachment"),
    attachment: PrivateAttachmentReferenceSchema,
  })
  .strict()
  .refine((message) => mediaFitsMessage(message.attachment, message));

export const SystemMessageSchema = z
  .object({
    ...commonFields,
    kind: z.literal("system"),
    event: SystemMessageEventSchema,
    label: z.string().min(1).max(256),
  })
  .strict()
  .refine(
    ({ event, label, recipient }) =>
      label === SYSTEM_MESSAGE_LABELS[event] &&
      (event === "friend-added" || recipient.kind === "group"),
    { message: "Invalid system message label or conversation kind" },
  );

/** Stands for a message of a type that this client cannot show. */
export const UnsupportedMessageSchema = z
  .object({ ...commonFields, kind: z.literal("unsupported"), label: z.string().min(1).max(256) })
  .strict();

export const RevokedMessageSchema = z
  .object({
    ...commonFields,
    kind: z.literal("revoked"),
    label: z.literal(REVOKED_MESSAGE_LABEL),
    revokerId: idText.optional(),
    revokedAtMs: timeMs.optional(),
  })
  .strict();

export const ChatMessageSchema = z.union([
  TextMessageSchema,
  ImageMessageSchema,
  AttachmentMessageSchema,
  SystemMessageSchema,
  UnsupportedMessageSchema,
  RevokedMessageSchema,
]);

export type TextMessage = z.infer<typeof TextMessageSchema>;
export type ImageMessage = z.infer<typeof ImageMessageSchema>;
export type AttachmentMessage = z.infer<typeof AttachmentMessageSchema>;
export type SystemMessage = z.infer<typeof SystemMessageSchema>;
export type RevokedMessage = z.infer<typeof RevokedMessageSchema>;
export type ChatMessage = z.infer<typeof ChatMessageSchema>;
export type ChatMessageKind = ChatMessage["kind"];

export interface TimedMessage {
  readonly sentAtMs: number;
  readonly arrivedAtMs?: number | undefined;
}

/** The time that people see. It differs from the one that sorts where a wrong clock was put right in between. */
export const shownTime = ({ sentAtMs, arrivedAtMs = sentAtMs }: TimedMessage): number =>
  arrivedAtMs;

type MessageSchema = z.ZodType<ChatMessage, z.ZodTypeDef, unknown>;
const schemas: Readonly<Record<ChatMessageKind, MessageSchema>> = {
  text: TextMessageSchema,
  image: ImageMessageSchema,
  attachment: AttachmentMessageSchema,
  system: SystemMessageSchema,
  unsupported: UnsupportedMessageSchema,
  revoked: RevokedMessageSchema,
};

/** What people send each other can be passed on and pinned; the rest only tells of something. */
const contentKinds = {
  text: true,
  image: true,
  attachment: true,
  system: false,
  unsupported: false,
  revoked: false,
} as const satisfies Record<ChatMessageKind, boolean>;

type ContentKind = {
  [Kind in ChatMessageKind]: (typeof contentKinds)[Kind] extends true ? Kind : never;
}[ChatMessageKind];
export type ContentMessage = Extract<ChatMessage, { kind: ContentKind }>;

export const hasContent = (message: ChatMessage): message is ContentMessage =>
  contentKinds[message.kind];

/** Checks any value as a chat message and gives its clean copy. */
export function normalizeMessage(value: unknown): ChatMessage {
  const kind = typeof value === "object" && value !== null && "kind" in value && value.kind;
  const isKnown = typeof kind === "string" && Object.hasOwn(schemas, kind);
  const result = isKnown ? schemas[kind as ChatMessageKind].safeParse(value) : undefined;
  if (!result?.success) throw new CoreError("INVALID_MESSAGE", "收到的消息格式不正确。");
  const message = result.data;
  if (
    message.kind === "text" &&
    message.replyTo &&
    !quotesAnotherMessage(message, message.replyTo)
  ) {
    throw new CoreError("INVALID_MESSAGE", "引用不属于当前实例账号与原始会话消息。");
  }
  return message;
}

function quotesAnotherMessage(message: TextMessage, reply: ReplyReference): boolean {
  return (
    reply.scopeKey === message.scopeKey &&
    reply.conversationId === message.conversationId &&
    reply.clientMsgId !== message.clientMsgId
  );
}

/** Only its uploader sends a media item, and only to the chat that it was uploaded for. */
function mediaFitsMessage(
  media: MediaOwner,
  message: { senderId: string; recipient: ImRecipient },
): boolean {
  if (media.ownerUserId !== message.senderId) return false;
  const { kind, id } = message.recipient;
  return media.schemaVersion === 2 ? kind === "group" && id === media.groupId : kind === "user";
}

export type RevokedMessageOverrides = Partial<
  Pick<RevokedMessage, "revokerId" | "revokedAtMs" | "sequence" | "serverMsgId" | "arrivedAtMs">
>;

/** What remains of a message once it is revoked: who sent it, where and when, never what it said. */
export function toRevokedMessage(
  message: ChatMessage,
  overrides: RevokedMessageOverrides = {},
): RevokedMessage {
  return RevokedMessageSchema.parse(revokedForm(message, overrides));
}

/** The revoked form of a message that has already been checked. */
export function revokedForm(
  message: ChatMessage,
  overrides: RevokedMessageOverrides = {},
): RevokedMessage {
  const kept: Record<string, unknown> = {};
  const source: Readonly<Record<string, unknown>> = message;
  for (const field of commonFieldNames) {
    if (source[field] !== undefined) kept[field] = source[field];
  }
  const revocation =
    message.kind === "revoked"
      ? { revokerId: message.revokerId, revokedAtMs: message.revokedAtMs }
      : {};
  const revoked = {
    ...kept,
    kind: "revoked",
    label: REVOKED_MESSAGE_LABEL,
    status: "server-confirmed",
    ...revocation,
    ...overrides,
  };
  return withoutUndefined(revoked) as RevokedMessage;
}

const commonFieldNames = Object.keys(commonFields);

type MediaOwner = { ownerUserId: string } & (
  | { schemaVersion: 1 }
  | { schemaVersion: 2; groupId: string }
);

/** Absent and undefined mean the same; one form keeps records comparable field by field. */
function withoutUndefined(record: Record<string, unknown>): Record<string, unknown> {
  for (const field of Object.keys(record)) {
    if (record[field] === undefined) delete record[field];
  }
  return record;
}

/** The quote that a reply to this message carries. */
export function createReplyReference(message: unknown): AvailableReplyReference {
  const text = TextMessageSchema.parse(message);
  if (text.status !== "server-confirmed") {
    throw new CoreError("INVALID_MESSAGE", "只能回复已获服务器确认的文字消息。");
  }
  return {
    scopeKey: text.scopeKey,
    conversationId: text.conversationId,
    clientMsgId: text.clientMsgId,
    ...(text.serverMsgId !== undefined && { serverMsgId: text.serverMsgId }),
    ...(text.sequence !== undefined && { sequence: text.sequence }),
    senderId: text.senderId,
    ...(text.senderName !== undefined && { senderName: text.senderName }),
    sentAtMs: text.sentAtMs,
    state: "available",
    text: quotedText(text.text),
  };
}

export type SentDraft = {
  readonly scopeKey: string;
  readonly conversationId: string;
  readonly senderId: string;
  readonly recipient: ImRecipient;
  readonly text: string;
  readonly mentions?: readonly GroupMention[] | undefined;
  readonly replyTo?: ReplyReference | undefined;
};

/** The failed message that a send made of this draft, if the session holds one. */
export function findCreatedFailedDraft(
  messages: readonly ChatMessage[],
  clientMsgId: string | undefined,
  draft: SentDraft,
): TextMessage | undefined {
  if (!clientMsgId) return undefined;
  return messages.find(
    (message): message is TextMessage =>
      message.kind === "text" &&
      message.status === "failed" &&
      message.clientMsgId === clientMsgId &&
      message.scopeKey === draft.scopeKey &&
      message.conversationId === draft.conversationId &&
      message.senderId === draft.senderId &&
      sameRecipient(message.recipient, draft.recipient) &&
      message.text === draft.text &&
      sameGroupMentions(message.mentions, draft.mentions) &&
      (message.replyTo && draft.replyTo
        ? sameReplyIdentity(message.replyTo, draft.replyTo)
        : !message.replyTo && !draft.replyTo),
  );
}
