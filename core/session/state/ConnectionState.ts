import { jsonKey } from "../../../lib/jsonKey";
import type { ClientMetricsReporter } from "../../api/ClientMetrics";
import type { CoreError } from "../../kernel/CoreError";
import type { SessionLease } from "../../kernel/SessionScope";
import type { ChatMessage, TextMessage } from "../../messages/chatMessage";
import {
  type MessageRevocation,
  MessageRevocationRegistry,
} from "../../messages/MessageRevocationRegistry";
import type { FriendApplication, FriendApplicationPage } from "../../social/contacts/contacts";
import { ConversationRevisions } from "./ConversationRevisions";
import type { SdkInitialSyncTimer, SessionRecoveryTimer } from "./connectionTimers";
import type { PersistedGroupJoin } from "./groupJoinJournal";
import type { GroupExitReceipt, GroupMutationReceipt } from "./groupReceipts";
import type { TextEditRequest, TextEditState } from "./textEditJournal";

/** A change that was asked for and has not settled. `uncertain`: its caller stopped waiting. */
export interface PendingChange {
  readonly lease: SessionLease;
  uncertain: boolean;
}

/** Names the sending of a message among those that are pending. */
export function sendKey({ scopeKey, kind, conversationId, clientMsgId }: ChatMessage): string {
  return jsonKey(scopeKey, kind, conversationId, clientMsgId);
}

export interface PendingTask<Result = unknown> {
  readonly lease: SessionLease;
  readonly task: Promise<Result>;
}

export interface PendingGroupChange extends PendingTask {
  /** The same request joins the running one; another one is refused. */
  readonly identity: string;
}

export interface PendingRecovery {
  readonly lease: SessionLease;
  readonly revision: number;
  /** The messaging client's own answer, however late. */
  readonly completion: Promise<void>;
  readonly task: Promise<void>;
}

export interface StoredTextEdit {
  readonly lease: SessionLease;
  readonly baseline: TextMessage;
  readonly request: TextEditRequest;
  state: TextEditState;
  running: boolean;
  checking: boolean;
}

export interface KnownApplication {
  toUserId: string;
  createdAtMs: number;
  status: FriendApplication["status"];
}

/** What belongs to one connection. A new one takes its place when the session connects, ends or fails. */
export class ConnectionState {
  metrics: ClientMetricsReporter | undefined;
  sdkInitialSyncTimer: SdkInitialSyncTimer | undefined;
  sessionRecoveryTimer: SessionRecoveryTimer | undefined;
  transitionTimer: ReturnType<typeof setTimeout> | undefined;
  unsubscribeIm: (() => void) | undefined;
  /** The lease that has been "ready". */
  readyLease: SessionLease | undefined;
  pendingRecovery: PendingRecovery | undefined;

  admissionSupported = false;
  groupMentionsSupported = false;
  groupMediaSupported = false;
  groupAvatarSupported = false;
  permanentMemberMuteAllowed = false;

  readonly revocations = new MessageRevocationRegistry();
  /** Notices that fit messages of more than one chat, until the revoked message itself arrives. */
  readonly ambiguousRevocations = new Map<string, MessageRevocation>();
  readonly deletedMessages = new Map<string, Set<string>>();
  readonly clearedThroughSequence = new Map<string, number>();
  /** Messages read outside the loaded history, oldest use first. */
  readonly locatedMessages = new Map<string, ChatMessage>();
  /** Live messages that wait for their group's history window. */
  readonly heldMessages = new Map<string, ChatMessage[]>();
  heldTimer: ReturnType<typeof setTimeout> | undefined;
  /** How long they wait for the next attempt; grows until none waits any more. */
  heldRetryMs: number | undefined;
  /** The chat that the person looks at, or looked at last. */
  viewedConversationId = "";
  /** Names the newest round of reading group history windows again. */
  windowRenewal: symbol | undefined;
  windowTimer: ReturnType<typeof setTimeout> | undefined;
  /** A window that could not be read, as the snapshot tells it until a later reading succeeds. */
  unreadWindowError: CoreError | undefined;

  /** Which of two readings of a chat's row is the newer one. */
  readonly conversationRevisions = new ConversationRevisions();
  readonly pendingReads = new Map<string, PendingTask>();
  readonly pendingConversationActions = new Map<string, PendingTask>();
  readonly pendingSends = new Map<string, PendingChange>();
  readonly pendingRevokes = new Map<string, PendingChange>();
  readonly textEdits = new Map<string, StoredTextEdit>();

  readonly pendingApplicationPages = new Map<string, Promise<FriendApplicationPage>>();
  readonly pendingContactMutations = new Map<string, PendingChange>();
  readonly incomingApplications = new Map<string, KnownApplication>();

  /** The account's own join time for each group, as last read. */
  readonly membershipTimes = new Map<string, number>();
  /** How often each group's loaded history was dropped, to be read anew. */
  readonly groupHistoryStarts = new Map<string, number>();
  readonly pendingGroupMutations = new Map<string, PendingGroupChange>();
  readonly groupMutationReceipts = new Map<string, GroupMutationReceipt>();
  readonly groupMutationHeads = new Map<string, string>();
  readonly groupExitReceipts = new Map<string, GroupExitReceipt>();
  readonly groupExitHeads = new Map<string, string>();
  readonly groupJoins = new Map<string, PersistedGroupJoin>();
}
