import { type ChatMessage, revokedForm } from "../chatMessage";
import { samePrivateAttachmentReference, samePrivateImageReference } from "../mediaPayloads";
import { sameGroupMentions } from "../mentionRecords";
import { sameRecipient } from "../recipient";
import type { ReplyReference } from "../replyReference";

/** One record from two copies of one message; the incoming copy is the later one. */
export function mergeMessage(existing: ChatMessage, incoming: ChatMessage): ChatMessage {
  // Client ids are made by the senders: nobody may replace another member's message by reusing its id.
  if (isConfirmed(existing) && isConfirmed(incoming) && existing.senderId !== incoming.senderId) {
    return existing;
  }
  const readState = mergedReadState(existing, incoming);
  const revoked = existing.kind === "revoked" || incoming.kind === "revoked";
  if (!revoked && (existing.editRevision ?? 0) > (incoming.editRevision ?? 0)) {
    return lay(existing, readState);
  }
  const candidate = lay(incoming, readState);
  const ids = {
    serverMsgId: incoming.serverMsgId ?? existing.serverMsgId,
    sequence: incoming.sequence || (existing.sequence ?? incoming.sequence),
    // Until the service has the message, this is the device's guess.
    arrivedAtMs: incoming.arrivedAtMs ?? (existing.arrivedAtMs && incoming.sentAtMs),
  };
  if (revoked) {
    const notice = incoming.kind === "revoked" ? incoming : existing;
    const { revokerId, revokedAtMs } = notice.kind === "revoked" ? notice : {};
    return revokedForm(candidate, { revokerId, revokedAtMs, ...ids });
  }
  if (isConfirmed(existing) && !isConfirmed(incoming)) return existing;
  if (!sameMedia(existing, incoming)) return existing;
  const replyTo = revokedQuote(existing, candidate);
  if (replyTo) return lay(candidate, { ...ids, replyTo });
  if (existing.kind !== candidate.kind) return lay(candidate, ids);
  const merged = lay(existing, { ...candidate, ...ids, ...mediaOf(existing) });
  return sameReplay(existing, merged) ? existing : merged;
}

function isConfirmed(message: ChatMessage): boolean {
  return message.status === "server-confirmed";
}

function mergedReadState(a: ChatMessage, b: ChatMessage): Partial<ChatMessage> {
  const readAtMs =
    a.readAtMs !== undefined && b.readAtMs !== undefined
      ? Math.min(a.readAtMs, b.readAtMs)
      : (a.readAtMs ?? b.readAtMs);
  return { isRead: a.isRead || b.isRead || undefined, readAtMs };
}

/** The record with the defined fields laid over it; the record itself when that changes nothing. */
function lay<Message extends ChatMessage>(message: Message, fields: object): Message {
  const base = message as unknown as Readonly<Record<string, unknown>>;
  let result: Record<string, unknown> | undefined;
  for (const [field, value] of Object.entries(fields)) {
    if (value === undefined || base[field] === value) continue;
    result ??= { ...base };
    result[field] = value;
  }
  return result ? (result as unknown as Message) : message;
}

function sameMedia(a: ChatMessage, b: ChatMessage): boolean {
  if (a.kind === "image" && b.kind === "image") {
    return a.image === b.image || samePrivateImageReference(a.image, b.image);
  }
  if (a.kind === "attachment" && b.kind === "attachment") {
    return (
      a.attachment === b.attachment || samePrivateAttachmentReference(a.attachment, b.attachment)
    );
  }
  return true;
}

/** Equal media keep the existing object, so that what shows them sees no change. */
function mediaOf(message: ChatMessage): object {
  if (message.kind === "image") return { image: message.image };
  return message.kind === "attachment" ? { attachment: message.attachment } : {};
}

/** A quote that is known to be revoked does not come back with a later copy of the text. */
function revokedQuote(existing: ChatMessage, candidate: ChatMessage): ReplyReference | undefined {
  if (existing.kind !== "text" || candidate.kind !== "text") return undefined;
  const [kept, offered] = [existing.replyTo, candidate.replyTo];
  const sameQuote =
    kept?.state === "revoked" &&
    offered?.clientMsgId === kept.clientMsgId &&
    offered.scopeKey === kept.scopeKey &&
    offered.conversationId === kept.conversationId &&
    offered.senderId === kept.senderId;
  return sameQuote ? kept : undefined;
}

/** True when the new record shows nothing that the old one does not. */
export function sameReplay(old: ChatMessage, next: ChatMessage): boolean {
  if (old === next) return true;
  return sameFields(old, next, (field, a, b) => {
    if (field === "recipient") return sameRecipient(old.recipient, next.recipient);
    if (old.kind !== "text" || next.kind !== "text") return false;
    if (field === "mentions") return sameGroupMentions(old.mentions, next.mentions);
    return field === "replyTo" && isRecord(a) && isRecord(b) && sameFields(a, b, () => false);
  });
}

function sameFields(
  a: object,
  b: object,
  sameValue: (field: string, a: unknown, b: unknown) => boolean,
): boolean {
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  for (const field in left) {
    const [one, other] = [left[field], right[field]];
    if (one !== other && !sameValue(field, one, other)) return false;
  }
  for (const field in right) {
    if (right[field] !== undefined && left[field] === undefined) return false;
  }
  return true;
}

function isRecord(value: unknown): value is object {
  return typeof value === "object" && value !== null;
}
