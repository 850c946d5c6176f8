export type * from "./ConnectionRecoveryScheduler";
export { ConnectionRecoveryScheduler } from "./ConnectionRecoveryScheduler";
export type * from "./ConversationRevisions";
export { assertConversationReadCurrent, ConversationRevisions } from "./ConversationRevisions";
export type * from "./conversationRecords";
export {
  conversationIdOf,
  ImConversationOptionsSchema,
  ImDeleteMessageSchema,
  isConversationWith,
  isNotificationConversation,
  parseOpenImClearBoundaries,
  parseOpenImDeletion,
  readConversationRow,
  readConversationTarget,
  sessionTypeFor,
  wireNumber,
} from "./conversationRecords";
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
export type * from "./groupCreation";
export {
  confirmGroupCreation,
  confirmInitialMembers,
  groupCreation,
  readInitialGroupMembers,
} from "./groupCreation";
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
export type * from "./library";
export {
  ApplicationHandleResult,
  directConversationID,
  elementField,
  GroupJoinSource,
  GroupMemberFilter,
  GroupMemberRole,
  GroupStatus,
  GroupType,
  GroupVerification,
  groupConversationID,
  LoginStatus,
  LogLevel,
  MESSAGE_EDIT_EXTENSION,
  MessageReceiveOptType,
  MessageStatus,
  MessageType,
  OPENIM_CHANGES,
  OpenIMApiError,
  OpenImErrorCode,
  SessionType,
  ViewType,
  withoutQuote,
} from "./library";
export type * from "./messageAuthority";
export {
  authoritativeMessageUpdates,
  authorityKey,
  authorityRecentSequenceRanges,
  authoritySequenceRanges,
  c2cReadUpdates,
  MessageAuthorityProjection,
  MessageAuthoritySession,
  readMaxSequence,
} from "./messageAuthority";
export type * from "./messageEdits";
export { confirmedTextEdit, messageEditCommand, textEditRefusal } from "./messageEdits";
export type * from "./messageRecords";
export { messageRecipient, messageTime, readMessage, receptionKey } from "./messageRecords";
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
