import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import type { ImRecipient } from "../../../core/messages/recipient";
import type { OpenImMessage } from "../../../core/openim/library/records";

/** What the adapter has learned in one login. The next one begins with a new record, so that nothing has to be cleared. */
export class LoginKnowledge {
  hasCompletedSync = false;
  readonly notificationHeads = new Map<string, ConversationSummary>();
  /** The library's own records of messages that may still be sent. */
  readonly rawMessages = new Map<string, OpenImMessage>();
  readonly conversationIds = new Map<string, string>();
  readonly recipients = new Map<string, ImRecipient>();
  readonly clearedThroughSequences = new Map<string, number>();
  readonly parsedHeads = new WeakMap<object, { wire: string; head: unknown }>();
  /** The chats of groups that the account has joined since it knew them, in the order of joining. */
  readonly joinedAgain: string[] = [];
}
