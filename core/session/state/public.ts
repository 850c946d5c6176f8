export type * from "./ConversationReadQueue";
export {
  ConversationReadQueue,
  MAX_CONVERSATION_RESOLVER_QUEUE,
  MAX_CONVERSATION_RESOLVER_READS,
} from "./ConversationReadQueue";
export type * from "./ConversationRevisions";
export {
  assertConversationReadCurrent,
  ConversationRevisions,
} from "./ConversationRevisions";
export { SdkInitialSyncTimer, SessionRecoveryTimer } from "./connectionTimers";
export type * from "./connectionTiming";
export type * from "./groupJoinJournal";
export { MAX_PENDING_GROUP_JOINS, PersistedGroupJoinSchema } from "./groupJoinJournal";
export type * from "./groupReceipts";
export type * from "./ImClient";
export { repeatOvertaken } from "./repeatOvertaken";
export type * from "./SessionSnapshot";
export { SessionPageRequestSchema } from "./SessionSnapshot";
export type * from "./textEditJournal";
export {
  MAX_PENDING_TEXT_EDITS,
  PersistedTextEditSchema,
  TextEditOperationIdSchema,
  TextEditRequestSchema,
} from "./textEditJournal";
