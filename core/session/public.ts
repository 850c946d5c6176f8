export type * from "./ConversationReadQueue";
export {
  ConversationReadQueue,
  MAX_CONVERSATION_RESOLVER_QUEUE,
  MAX_CONVERSATION_RESOLVER_READS,
} from "./ConversationReadQueue";
export type * from "./ConversationSummary";
export { ConversationIdSchema, ConversationSummarySchema } from "./ConversationSummary";
export type * from "./cachedHistory";
export { canBrowseCachedHistory, recoverHistoryInBackground } from "./cachedHistory";
export type * from "./chatSearch";
export { createChatSearch, findMessageIndexNearTime } from "./chatSearch";
export type * from "./chatSelection";
export { createChatSelection } from "./chatSelection";
export { SdkInitialSyncTimer, SessionRecoveryTimer } from "./connectionTimers";
export type * from "./connectionTiming";
export type * from "./deleteConversationBatch";
export { deleteConversationBatch } from "./deleteConversationBatch";
export type * from "./folderHydration";
export {
  hydrateOrganizationFolder,
  missingFolderTargets,
  OrganizationFolderHydrationScheduler,
  selectMissingFolderTargets,
} from "./folderHydration";
export type * from "./forwarding";
export { forwardMessages, isForwardableMessage, sortMessagesForForward } from "./forwarding";
export type * from "./groupJoinJournal";
export { MAX_PENDING_GROUP_JOINS, PersistedGroupJoinSchema } from "./groupJoinJournal";
export type * from "./groupReceipts";
export type * from "./HistoryRecoveryTimer";
export { HistoryRecoveryTimer } from "./HistoryRecoveryTimer";
export type * from "./HistoryWorker";
export type * from "./HoldRecording";
export { HoldRecording } from "./HoldRecording";
export type * from "./ImClient";
export type * from "./insertEmoji";
export { insertEmoji } from "./insertEmoji";
export type * from "./SessionController";
export {
  findSnapshotConversation,
  SessionController,
  snapshotUnreadCount,
} from "./SessionController";
export type * from "./SessionSnapshot";
export { SessionPageRequestSchema } from "./SessionSnapshot";
export type * from "./textEditJournal";
export {
  MAX_PENDING_TEXT_EDITS,
  PersistedTextEditSchema,
  TextEditOperationIdSchema,
  TextEditRequestSchema,
} from "./textEditJournal";
export type * from "./VisibleConversationReadQueue";
export { VisibleConversationReadQueue } from "./VisibleConversationReadQueue";
export type * from "./VisibleHistoryPrefetch";
export { VisibleHistoryPrefetch } from "./VisibleHistoryPrefetch";
export type * from "./voiceWaveform";
export { VOICE_WAVEFORM_BARS, voiceWaveform } from "./voiceWaveform";
