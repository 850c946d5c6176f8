import { CoreError, toCoreError } from "../kernel/CoreError";
import type { SessionLease } from "../kernel/SessionScope";
import {
  type ChatMessage,
  type ContentMessage,
  normalizeMessage,
  type TextMessage,
} from "../messages/chatMessage";
import { findHistoryMessage } from "../messages/history/sessionHistory";
import {
  samePrivateAttachmentReference,
  samePrivateImageReference,
} from "../messages/mediaPayloads";
import { sameGroupMentions } from "../messages/mentionRecords";
import { groupMentionSendError } from "../messages/mentionText";
import { sameRecipient } from "../messages/recipient";
import { confirmsReply } from "../messages/replyReference";
import { openConversation } from "./conversations";
import { invalidateGroupHistory } from "./groups/groupMembership";
import { historyEpoch, messageById } from "./history";
import { findHeldMessage, mergeOwnMessage } from "./incoming";
import { sendKey } from "./state/ConnectionState";
import type { SessionCore } from "./state/SessionCore";
import { isWithinClearedHistory } from "./state/visibility";

export interface SendTexts {
  readonly uncertain: string;
  readonly busy: string;
  /** The service confirmed something else. */
  readonly unconfirmed: string;
  /** The confirmed message is not to be found. */
  readonly missing: string;
}

/**
 * Sends a message once: it shows as "sending" at once, and a second attempt at the same message is
 * refused until this one has settled, however long its caller waits.
 */
export async function sendTracked<Message extends ContentMessage>(
  core: SessionCore,
  lease: SessionLease,
  message: Message,
  texts: SendTexts,
  submit: (sending: Message) => Promise<ChatMessage>,
): Promise<ChatMessage> {
  const key = sendKey(message);
  const { pendingSends } = core.connection;
  const earlier = pendingSends.get(key);
  if (earlier) {
    throw new CoreError("INVALID_MESSAGE", earlier.uncertain ? texts.uncertain : texts.busy);
  }

  const entry = { lease, uncertain: false };
  const forget = () => {
    if (pendingSends.get(key) === entry) pendingSends.delete(key);
  };
  // Registered before the message shows: whoever sees it and tries again is refused.
  pendingSends.set(key, entry);
  const sending = { ...message, status: "sending" as const };
  const epoch = historyEpoch(core, message.recipient);
  try {
    mergeOwnMessage(core, lease, sending);
  } catch (failure) {
    forget();
    throw failure;
  }
  const submission = (async () => {
    await null;
    core.assertReady(lease);
    return confirmSend(core, lease, sending, texts, await submit(sending), epoch);
  })();
  submission.then(forget, forget);

  return core.measured(lease, "message-submit", async () => {
    try {
      return await core.wait(lease, submission);
    } catch (failure) {
      if (!core.scope.isCurrent(lease)) throw toCoreError(failure);
      const { conversationId, clientMsgId, sentAtMs } = message;
      const copy =
        findHeldMessage(core, message) ?? messageById(core, conversationId, clientMsgId, sentAtMs);
      // The confirmation came another way.
      if (copy && confirmsSend(core, message, copy)) return copy;
      const timedOut = failure instanceof CoreError && failure.code === "REQUEST_TIMEOUT";
      if (timedOut && pendingSends.get(key) === entry) entry.uncertain = true;
      mergeOwnMessage(core, lease, { ...sending, status: "failed" });
      throw message.kind === "text" && message.recipient.kind === "group"
        ? groupMentionSendError(failure, message.mentions)
        : toCoreError(failure);
    }
  });
}

/**
 * Takes the service's answer in and gives the message as the session holds it then. `epoch`: of the history that the
 * message was put into.
 */
function confirmSend(
  core: SessionCore,
  lease: SessionLease,
  sending: ContentMessage,
  texts: SendTexts,
  answer: ChatMessage,
  epoch: string,
): ChatMessage {
  core.scope.assertCurrent(lease);
  const confirmed = normalizeMessage(answer);
  if (!confirmsSend(core, sending, confirmed)) {
    throw new CoreError("INVALID_MESSAGE", texts.unconfirmed);
  }
  if (historyEpoch(core, sending.recipient) !== epoch) {
    // Dropped with the rest of its chat, it would come back alone: all is read anew, and it with it.
    invalidateGroupHistory(core, sending.recipient.id);
    // The row of the list has lost its latest message with it. Where it can't be read, the next message brings one.
    openConversation(core, sending.recipient).catch(() => undefined);
    return confirmed;
  }
  mergeOwnMessage(core, lease, confirmed);
  const stored =
    findHeldMessage(core, confirmed) ?? findHistoryMessage(core.current.messages, confirmed);
  if (stored?.kind === sending.kind || stored?.kind === "revoked") return stored;
  // It has arrived, and was cleared with its chat before this device heard of it.
  if (!stored && isWithinClearedHistory(core, confirmed)) return confirmed;
  throw new CoreError("INVALID_MESSAGE", texts.missing);
}

/** True when the candidate is the confirmed form of the message that was sent. */
export function confirmsSend(
  core: SessionCore,
  message: ContentMessage,
  candidate: ChatMessage,
): boolean {
  if (
    candidate.status !== "server-confirmed" ||
    candidate.scopeKey !== message.scopeKey ||
    candidate.conversationId !== message.conversationId ||
    candidate.clientMsgId !== message.clientMsgId ||
    candidate.senderId !== message.senderId ||
    !sameRecipient(candidate.recipient, message.recipient)
  ) {
    return false;
  }
  if (candidate.kind === "revoked") return true;
  if (message.kind === "image") {
    return candidate.kind === "image" && samePrivateImageReference(message.image, candidate.image);
  }
  if (message.kind === "attachment") {
    return (
      candidate.kind === "attachment" &&
      samePrivateAttachmentReference(message.attachment, candidate.attachment)
    );
  }
  return (
    candidate.kind === "text" &&
    candidate.text === message.text &&
    sameGroupMentions(candidate.mentions, message.mentions) &&
    confirmsQuote(core, message, candidate)
  );
}

function confirmsQuote(core: SessionCore, message: TextMessage, candidate: TextMessage): boolean {
  const currentReply = ({ replyTo, recipient }: TextMessage) =>
    replyTo && core.connection.revocations.redactReply(replyTo, recipient.kind);
  return confirmsReply(currentReply(candidate), currentReply(message));
}
