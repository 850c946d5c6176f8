/*
 * Decides whether a row laid out for one message can stay as it is for another. Shared fields are
 * compared first, then the content of the one kind that both have; text goes through its own
 * comparison.
 */
import type { ChatMessage, TextMessage } from "../../../core/messages/chatMessage";
import { sameGroupMentions } from "../../../core/messages/mentionRecords";
import { sameRecipient } from "../../../core/messages/recipient";
import { sameReplyReference } from "../../../core/messages/replyReference";

/** True when the second message fits the row of the first: only its receipt may differ. */
export function sameReceiptLayout(a: ChatMessage, b: ChatMessage): boolean {
  // Status counts only as failed or not, so a step between two other statuses still fits.
  if (
    a.kind !== b.kind ||
    a.scopeKey !== b.scopeKey ||
    a.conversationId !== b.conversationId ||
    a.clientMsgId !== b.clientMsgId ||
    a.senderId !== b.senderId ||
    a.senderName !== b.senderName ||
    !sameRecipient(a.recipient, b.recipient) ||
    a.sentAtMs !== b.sentAtMs ||
    a.editRevision !== b.editRevision ||
    a.editedAtMs !== b.editedAtMs ||
    (a.status === "failed") !== (b.status === "failed")
  ) {
    return false;
  }
  if (a.kind === "text" && b.kind === "text") return sameTextLayout(a, b);
  // Media are compared by identity: an equal copy counts as a change.
  if (a.kind === "image" && b.kind === "image") return a.image === b.image;
  if (a.kind === "attachment" && b.kind === "attachment") return a.attachment === b.attachment;
  // Kinds without a case above never match, not even a message with itself.
  return false;
}

function sameTextLayout(a: TextMessage, b: TextMessage): boolean {
  return (
    a.text === b.text &&
    a.replyTo?.senderName === b.replyTo?.senderName &&
    (a.replyTo === b.replyTo || sameReplyReference(a.replyTo, b.replyTo)) &&
    (a.mentions === b.mentions || sameGroupMentions(a.mentions, b.mentions))
  );
}
