export type * from "./attachments";
export {
  AttachmentFileNameSchema,
  attachmentLabel,
  PreparedPrivateAttachmentSchema,
  PreparePrivateAttachmentInputSchema,
  PrivateAttachmentAccessSchema,
  PrivateAttachmentMetadataSchema,
  PrivateAttachmentReferenceSchema,
  PrivateAttachmentReferenceV1Schema,
  PrivateAttachmentReferenceV2Schema,
  PrivateVoicePlaybackSchema,
} from "./attachments";
export type * from "./chatMessage";
export {
  AttachmentMessageSchema,
  ChatMessageSchema,
  createReplyReference,
  FRIEND_ADDED_MESSAGE_LABEL,
  findCreatedFailedDraft,
  ImageMessageSchema,
  ImRecipientSchema,
  normalizeMessage,
  REVOKED_MESSAGE_LABEL,
  ReplyReferenceSchema,
  RevokedMessageSchema,
  revokedForm,
  SYSTEM_MESSAGE_LABELS,
  SystemMessageEventSchema,
  SystemMessageSchema,
  sameRecipient,
  sameReplyIdentity,
  sameReplyReference,
  TextMessageSchema,
  toRevokedMessage,
  UnsupportedMessageSchema,
} from "./chatMessage";
export type * from "./fileDisplay";
export { fileTypeBadgeMeta, formatFileSize } from "./fileDisplay";
export type * from "./images";
export {
  PreparedPrivateImageSchema,
  PreparePrivateImageInputSchema,
  PrivateImageAccessSchema,
  PrivateImageMetadataSchema,
  PrivateImageReferenceSchema,
  PrivateImageReferenceV1Schema,
  PrivateImageReferenceV2Schema,
} from "./images";
export type * from "./MessageRevocationRegistry";
export {
  MessageRevocationRegistry,
  MessageRevocationSchema,
  revocationMatchesMessage,
} from "./MessageRevocationRegistry";
export type * from "./mediaLimits";
export {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_ATTACHMENT_PREVIEW_BYTES,
  MAX_PRIVATE_GIF_BYTES,
  MAX_PRIVATE_GIF_FRAMES,
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_IMAGE_PIXELS,
  MAX_PRIVATE_THUMBNAIL_BYTES,
  MAX_PRIVATE_VIDEO_DURATION_MS,
  MAX_PRIVATE_VOICE_BYTES,
  MAX_PRIVATE_VOICE_DURATION_MS,
  MAX_VOICE_PLAYBACK_BYTES,
} from "./mediaLimits";
export type * from "./mediaPayloads";
export {
  decodePrivateAttachmentCustom,
  decodePrivateImageCustom,
  PRIVATE_ATTACHMENT_EXTENSION,
  PRIVATE_GROUP_ATTACHMENT_EXTENSION,
  PRIVATE_GROUP_IMAGE_EXTENSION,
  PRIVATE_IMAGE_EXTENSION,
  privateAttachmentExtension,
  privateImageExtension,
  privateMediaMatches,
  samePrivateAttachmentReference,
  samePrivateImageReference,
  validatePrivateAttachmentReference,
  validatePrivateImageReference,
} from "./mediaPayloads";
export type * from "./mentionRecords";
export {
  GroupMentionSchema,
  GroupMentionsSchema,
  mentionKey,
  sameGroupMentions,
} from "./mentionRecords";
export type * from "./mentionSpans";
export {
  draftGroupMentions,
  insertDraftMention,
  matchesSpanText,
  mentionQueryAt,
  reconcileMentionSpans,
} from "./mentionSpans";
export type * from "./mentionText";
export {
  groupMentionSendError,
  OpenImAtTextSchema,
  openImMentionParams,
  parseOpenImAtText,
} from "./mentionText";
export type * from "./pinRecords";
export {
  MAX_WINDOW_SEQUENCES,
  MessagePinSchema,
  MessagePinsSchema,
  MessageWindowRequestSchema,
  PinConversationSchema,
  PinMessageReferenceSchema,
  pinnableMessage,
  RemoveMessagePinSchema,
  SetMessagePinSchema,
} from "./pinRecords";
export type * from "./stickers";
export {
  BASIC_STICKER_IDS,
  BUILTIN_STICKERS,
  findBuiltinSticker,
  PrivateStickerIdentitySchema,
  RetainBuiltinStickerInputSchema,
  WOBO_STICKER_IDS,
  woboStickerLabel,
} from "./stickers";
