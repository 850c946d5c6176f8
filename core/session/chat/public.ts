export type * from "./cachedHistory";
export { canBrowseCachedHistory, recoverHistoryInBackground } from "./cachedHistory";
export type * from "./chatSearch";
export { createChatSearch, findMessageIndexNearTime } from "./chatSearch";
export type * from "./chatSelection";
export { createChatSelection } from "./chatSelection";
export type * from "./deleteConversationBatch";
export { deleteConversationBatch } from "./deleteConversationBatch";
export type * from "./folderHydration";
export {
  hydrateOrganizationFolder,
  missingFolderTargets,
  OrganizationFolderHydrationScheduler,
  selectMissingFolderTargets,
} from "./folderHydration";
export type * from "./HistoryRecoveryTimer";
export { HistoryRecoveryTimer } from "./HistoryRecoveryTimer";
export type * from "./HoldRecording";
export { HoldRecording } from "./HoldRecording";
export type * from "./insertEmoji";
export { insertEmoji } from "./insertEmoji";
export type * from "./VisibleConversationReadQueue";
export { VisibleConversationReadQueue } from "./VisibleConversationReadQueue";
export type * from "./VisibleHistoryPrefetch";
export { VisibleHistoryPrefetch } from "./VisibleHistoryPrefetch";
export type * from "./voiceWaveform";
export { VOICE_WAVEFORM_BARS, voiceWaveform } from "./voiceWaveform";
