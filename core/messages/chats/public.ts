export type * from "./ChatOrganizationLookup";
export {
  ChatOrganizationLookup,
  createChatOrganizationLookup,
  filterOrganizationFolderItems,
  organizationFolderContains,
  organizationNoteLabel,
  organizationTitle,
} from "./ChatOrganizationLookup";
export type * from "./ConversationSummary";
export {
  ConversationIdSchema,
  ConversationSummarySchema,
} from "./ConversationSummary";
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
