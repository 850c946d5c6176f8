export type * from "./ChatOrganizationLookup";
export {
  ChatOrganizationLookup,
  createChatOrganizationLookup,
  filterOrganizationFolderItems,
  organizationFolderContains,
  organizationNoteLabel,
  organizationTitle,
} from "./ChatOrganizationLookup";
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
export type * from "./chatOrganization";
export {
  applyChatOrganizationChange,
  ChatOrganizationChangeSchema,
  ChatOrganizationFolderSchema,
  ChatOrganizationMutationResultSchema,
  ChatOrganizationMutationSchema,
  ChatOrganizationNoteSchema,
  ChatOrganizationSchema,
  ChatOrganizationTargetSchema,
  canUseNewFolderName,
  FolderIconSchema,
  MAX_CHAT_FOLDER_TARGETS,
  MAX_CHAT_FOLDERS,
  MAX_CHAT_NOTES,
  MAX_FOLDER_ICON_BYTES,
  organizationTargetKey,
  PreparedFolderIconSchema,
  sameChatOrganization,
} from "./chatOrganization";
export type * from "./conversationAssets";
export {
  ConversationAssetCategorySchema,
  ConversationAssetsRequestSchema,
  conversationAssetEntries,
  conversationAssetSources,
  conversationAssetsPagination,
  extractMessageLinks,
  MutualGroupsPageSchema,
  MutualGroupsRequestSchema,
  selectConversationAssets,
  visibleConversationAsset,
} from "./conversationAssets";
export { conversationChange, conversationPageAppended } from "./conversationChanges";
export type * from "./conversationRows";
export {
  ATTENTION_FOLDER_ID,
  attentionChange,
  CHAT_LIST_FILTERS,
  chatListFolderId,
  isChatListFilter,
  matchesChatListFilter,
  selectConversationRows,
  selectRecipientConversation,
  updateConversationLatest,
} from "./conversationRows";
export type * from "./historyChanges";
export {
  changedChatRows,
  chatMessageChangeRange,
  editedTextKey,
  historyChange,
  indexEditedTexts,
  rememberHistoryChange,
  selectChatMessages,
  visitHistoryChanges,
} from "./historyChanges";
export type * from "./historyOrder";
export {
  historyInsertionIndex,
  historyOrder,
  historyRowIndex,
  mergeMessage,
  mergeMessages,
  mergeNormalizedMessages,
  sameReplay,
} from "./historyOrder";
export type * from "./MessageRevocationRegistry";
export {
  MessageRevocationRegistry,
  MessageRevocationSchema,
  revocationMatchesMessage,
} from "./MessageRevocationRegistry";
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
export type * from "./mediaReferences";
export {
  AttachmentFileNameSchema,
  attachmentLabel,
  fileTypeBadgeMeta,
  formatFileSize,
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
  PreparedPrivateAttachmentSchema,
  PreparedPrivateImageSchema,
  PreparePrivateAttachmentInputSchema,
  PreparePrivateImageInputSchema,
  PrivateAttachmentAccessSchema,
  PrivateAttachmentMetadataSchema,
  PrivateAttachmentReferenceSchema,
  PrivateAttachmentReferenceV1Schema,
  PrivateAttachmentReferenceV2Schema,
  PrivateImageAccessSchema,
  PrivateImageMetadataSchema,
  PrivateImageReferenceSchema,
  PrivateImageReferenceV1Schema,
  PrivateImageReferenceV2Schema,
  PrivateVoicePlaybackSchema,
} from "./mediaReferences";
export type * from "./mentions";
export {
  draftGroupMentions,
  GroupMentionSchema,
  GroupMentionsSchema,
  groupMentionSendError,
  insertDraftMention,
  matchesSpanText,
  mentionKey,
  mentionQueryAt,
  OpenImAtTextSchema,
  openImMentionParams,
  parseOpenImAtText,
  reconcileMentionSpans,
  sameGroupMentions,
} from "./mentions";
export type * from "./PinnedChat";
export { PinnedChat, selectPinnedWindow } from "./PinnedChat";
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
export type * from "./recentConversations";
export {
  conversationReadOperation,
  markAllConversationsRead,
  markConversationBatchRead,
  recentConversations,
} from "./recentConversations";
export type * from "./rowSelectors";
export {
  selectChatRowFilter,
  selectChatRowKeys,
  selectChatRowOrder,
  selectChatRowPositions,
  selectChatRowsWithFolders,
} from "./rowSelectors";
export type * from "./sessionHistory";
export {
  applyHistoryPlacement,
  findHistoryMessage,
  hasHistoryRowIndex,
  historyPageDirection,
  isCanonicalHistory,
  mergeKnownHistoryRows,
  mergeSessionHistory,
  projectHistoryRows,
} from "./sessionHistory";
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
export type * from "./unreadCounts";
export {
  folderHasChanges,
  folderUnreadCounts,
  indexFolders,
  selectFolderTitles,
  selectFolderUnreadCounts,
  selectMutedConversationKey,
  selectUnmutedUnreadCount,
  selectUnreadExcludingUsers,
} from "./unreadCounts";
export type * from "./VisiblePresence";
export { presenceLabel, profileHasChanges, VisiblePresence } from "./VisiblePresence";
