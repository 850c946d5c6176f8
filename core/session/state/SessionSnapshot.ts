import { z } from "zod";
import type { ClientMetricsReporter } from "../../api/ClientMetrics";
import type { AccountScope } from "../../kernel/accountScope";
import type { CoreError } from "../../kernel/CoreError";
import { pageCursor } from "../../kernel/fields";
import type { ChatMessage } from "../../messages/chatMessage";
import type { ConversationSummary } from "../../messages/chats/ConversationSummary";
import type { HistoryWorker } from "../../messages/history/HistoryWorker";
import type { GroupHistoryWindow } from "../../social/groupHistoryRecords";
import type { ConnectionTiming } from "./connectionTiming";
import type { GroupJoinJournal } from "./groupJoinJournal";
import type { TextEditJournal } from "./textEditJournal";

export type SessionPhase =
  | "signed-out"
  | "logging-in"
  | "connecting"
  | "syncing"
  | "ready"
  | "reconnecting"
  | "failed"
  | "auth-expired"
  | "cleanup-failed"
  | "logging-out";

/** What the session shows at one moment. Replaced whole; lists that did not change stay the same objects. */
export interface SessionSnapshot {
  readonly phase: SessionPhase;
  readonly generation: number;
  readonly scope?: AccountScope | undefined;
  readonly conversations: readonly ConversationSummary[];
  /** The loaded messages of every chat, in history order. */
  readonly messages: readonly ChatMessage[];
  readonly contactsRevision: number;
  readonly recoveryRevision: number;
  readonly groupsRevision: number;
  readonly leftGroupIds?: ReadonlySet<string> | undefined;
  readonly messageDeletionRevision?: number | undefined;
  readonly error?: CoreError | undefined;
  /** A failed background read that does not stop the session. */
  readonly backgroundReadError?: CoreError | undefined;
  readonly sdkInitialSyncTiming?: ConnectionTiming | undefined;
  readonly sessionRecoveryTiming?: ConnectionTiming | undefined;
}

export const SessionPageRequestSchema = z.object({
  cursor: pageCursor.optional(),
  limit: z.number().int().min(1).max(100),
});
export type SessionPageRequest = z.infer<typeof SessionPageRequestSchema>;

export interface SessionPage<Item> {
  items: Item[];
  nextCursor?: string | undefined;
}

export interface SessionControllerOptions {
  /** Without it group history is not limited. Resolves to undefined when the server keeps no windows. */
  readGroupHistoryWindow?:
    | ((groupId: string, signal: AbortSignal) => Promise<GroupHistoryWindow | undefined>)
    | undefined;
  historyWorker?: HistoryWorker | undefined;
  allowInsecureHttp?: boolean | undefined;
  monotonicNow?: (() => number) | undefined;
  captureMetrics?: ((scopeKey: string) => ClientMetricsReporter | undefined) | undefined;
  textEditJournal?: TextEditJournal | undefined;
  groupJoinJournal?: GroupJoinJournal | undefined;
  /** Deadline of every call to the messaging client; 15000 ms when absent. */
  timeoutMs?: number | undefined;
  cleanupTimeoutMs?: number | undefined;
}

/** What `connect` takes: both records come from the server unparsed. */
export interface ConnectInput {
  serverOrigin: string;
  instance: unknown;
  auth: unknown;
}

/** Keep an account's journals for a later sign-in of the same account. */
export interface LogoutOptions {
  preserveTextEditIntents?: boolean;
  preserveGroupJoinIntents?: boolean;
}
