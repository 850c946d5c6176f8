import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import type { OpenImMessage } from "../../../core/openim/library/records";
import { OpenImMessageState } from "../../../core/openim/OpenImMessageState";
import { ConversationRevisions } from "../../../core/session/state/ConversationRevisions";
import type { ApplicationReceipt } from "./MessageReceptionSource";
import { NativeSendConfirmationGate } from "./NativeSendConfirmationGate";

/** What the adapter has learned in one login. The next one begins with a new record, so that nothing has to be cleared. */
export class LoginKnowledge {
  hasCompletedSync = false;
  readonly notificationHeads = new Map<string, ConversationSummary>();
  readonly messageState = new OpenImMessageState();
  readonly sendConfirmation = new NativeSendConfirmationGate();
  /** Edits of unknown outcome: the request as JSON text, and the operation id it was sent under. */
  readonly editOperations = new Map<string, string>();
  /** The library's own records of messages that may still be sent. */
  readonly rawMessages = new Map<string, OpenImMessage>();
  readonly conversationRevisions = new ConversationRevisions();
  readonly conversationIds = new Map<string, string>();
  readonly recipients = new Map<string, ImRecipient>();
  readonly clearedThroughSequences = new Map<string, number>();
  readonly parsedHeads = new WeakMap<object, { wire: string; head: unknown }>();
  /** Told of once the connection is back: the newest friend request, and the newest request to join each group. */
  readonly missedApplications = new Map<string, ApplicationReceipt>();
  /** The chats whose loaded history the session has dropped, in that order. */
  readonly droppedHistories: string[] = [];
}
