export type * from "./authorityUpdates";
export {
  authoritativeMessageUpdates,
  authorityRecentSequenceRanges,
  authoritySequenceRanges,
  c2cReadUpdates,
  readMaxSequence,
} from "./authorityUpdates";
export type * from "./ConnectionRecoveryScheduler";
export { ConnectionRecoveryScheduler } from "./ConnectionRecoveryScheduler";
export type * from "./conversationRecords";
export {
  conversationIdOf,
  ImConversationOptionsSchema,
  ImDeleteMessageSchema,
  isConversationWith,
  isNotificationConversation,
  parseOpenImClearBoundaries,
  parseOpenImDeletion,
  readConversationId,
  readConversationRow,
  readConversationTarget,
  sessionTypeFor,
  wireNumber,
} from "./conversationRecords";
export type * from "./createdGroups";
export {
  confirmGroupCreation,
  confirmInitialMembers,
  groupCreation,
  readInitialGroupMembers,
} from "./createdGroups";
export type * from "./friendRecords";
export {
  contactPage,
  contactPagination,
  contactTarget,
  parseFriend,
  parseFriendApplication,
} from "./friendRecords";
export type * from "./groupApplications";
export {
  applicationPagination,
  GROUP_RESPONSE_KIND,
  parseApplicationLookup,
  parseGroupApplication,
} from "./groupApplications";
export type * from "./groupRecords";
export {
  groupItems,
  groupPresence,
  groupPresentUserIds,
  groupSystemEvent,
  openImGroupInfoPatch,
  parseGroup,
  parseGroupInfo,
  parseGroupMember,
  parseJoinRule,
  sdkJoinRule,
} from "./groupRecords";
export type * from "./groupService";
export {
  lookupGroupApplication,
  muteGroupMemberPermanently,
  readUnjoinedGroup,
} from "./groupService";
export type * from "./IncomingMessageBatch";
export { IncomingMessageBatch } from "./IncomingMessageBatch";
export type * from "./MessageAuthorityProjection";
export { authorityKey, MessageAuthorityProjection } from "./MessageAuthorityProjection";
export type * from "./MessageAuthoritySession";
export { MessageAuthoritySession } from "./MessageAuthoritySession";
export type * from "./messageEdits";
export {
  confirmedTextEdit,
  editRejected,
  messageEditCommand,
  textEditRefusal,
} from "./messageEdits";
export type * from "./messageRecords";
export {
  messageRecipient,
  messageTime,
  readMessage,
  receptionKey,
  textRecord,
} from "./messageRecords";
export type * from "./messageWindows";
export {
  oldestRow,
  parseMessageWindow,
  readCursorRow,
  readOpenImMessageWindow,
} from "./messageWindows";
export type * from "./OpenImMessageState";
export { OpenImMessageState, revokedTime } from "./OpenImMessageState";
export type * from "./quotes";
export { quotedRecord, quoteLookup, quoteLookupResult } from "./quotes";
export type * from "./syncTiming";
export { createSyncTiming } from "./syncTiming";
export type * from "./wireChecks";
export {
  isCount,
  isWireRecord,
  refusedOutcome,
  validateLimit,
  wireCount,
  wireRecord,
  wireText,
} from "./wireChecks";
