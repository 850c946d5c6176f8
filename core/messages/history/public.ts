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
export type * from "./editedTexts";
export { editedTextKey, indexEditedTexts } from "./editedTexts";
export type * from "./HistoryWorker";
export type * from "./historyLog";
export { historyChange, rememberHistoryChange, visitHistoryChanges } from "./historyLog";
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
export type * from "./selectChatMessages";
export {
  changedChatRows,
  chatMessageChangeRange,
  selectChatMessages,
} from "./selectChatMessages";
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
