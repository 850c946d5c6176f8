import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { idText, positiveNumber, timeMs } from "../kernel/fields";
import {
  type ChatMessage,
  normalizeMessage,
  type RevokedMessage,
  revokedForm,
} from "./chatMessage";
import { conversationIdText, scopeKeyText } from "./messageFields";
import { type ReplyIdentity, type ReplyReference, replyIdentity } from "./replyReference";

export const MessageRevocationSchema = z
  .object({
    scopeKey: scopeKeyText,
    clientMsgId: idText,
    senderId: idText,
    sequence: positiveNumber,
    recipientKind: z.enum(["user", "group"]),
    revokerId: idText,
    revokedAtMs: timeMs,
    sourceSentAtMs: timeMs.optional(),
    conversationId: conversationIdText.optional(),
  })
  .strict();
export type MessageRevocation = z.infer<typeof MessageRevocationSchema>;

type RecipientKind = MessageRevocation["recipientKind"];

/** What is known of one revocation, from its notice or from the revoked message. */
export type RevocationEntry = Omit<MessageRevocation, "sequence" | "revokerId" | "revokedAtMs"> & {
  readonly sequence?: number | undefined;
  readonly revokerId?: string | undefined;
  readonly revokedAtMs?: number | undefined;
  readonly serverMsgId?: string | undefined;
};

/** Remembers every revocation of a session, so that a message or quote that comes later is revoked too. */
export class MessageRevocationRegistry {
  readonly #clients = new Map<string, RevocationEntry[]>();
  readonly #servers = new Map<string, RevocationEntry[]>();

  clear(): void {
    this.#clients.clear();
    this.#servers.clear();
  }

  add(notice: unknown): void {
    const parsed = MessageRevocationSchema.safeParse(notice);
    if (!parsed.success) throw new CoreError("INVALID_MESSAGE", "撤回通知格式不正确。");
    this.record(parsed.data);
  }

  remember(message: RevokedMessage): void {
    this.record({
      scopeKey: message.scopeKey,
      conversationId: message.conversationId,
      clientMsgId: message.clientMsgId,
      serverMsgId: message.serverMsgId,
      senderId: message.senderId,
      sequence: message.sequence || undefined,
      recipientKind: message.recipient.kind,
      revokerId: message.revokerId,
      revokedAtMs: message.revokedAtMs,
      sourceSentAtMs: message.sentAtMs,
    });
  }

  record(entry: RevocationEntry): void {
    if (entry.clientMsgId) enter(this.#clients, entry.clientMsgId, entry);
    if (entry.serverMsgId) enter(this.#servers, entry.serverMsgId, entry);
  }

  match(reference: ReplyIdentity, recipientKind: RecipientKind): RevocationEntry | undefined {
    const { clientMsgId, serverMsgId } = reference;
    const matching = [
      ...(this.#clients.get(clientMsgId) ?? []),
      ...((serverMsgId && this.#servers.get(serverMsgId)) || []),
    ].filter((entry) => revokes(entry, reference, recipientKind));
    return matching.find((entry) => entry.revokedAtMs !== undefined) ?? matching[0];
  }

  redactReply(reply: ReplyReference, recipientKind: RecipientKind): ReplyReference {
    if (reply.state === "revoked" || !this.match(reply, recipientKind)) return reply;
    return { ...replyIdentity(reply), state: "revoked" };
  }

  redact(message: unknown): ChatMessage {
    return this.redactNormalized(normalizeMessage(message));
  }

  redactNormalized(message: ChatMessage): ChatMessage {
    if (message.kind === "revoked") this.remember(message);
    else if (this.#clients.size === 0 && this.#servers.size === 0) return message;

    const { kind } = message.recipient;
    const entry = this.match(message, kind);
    if (!entry) return this.#redactQuote(message);
    const bound = this.#bind(entry, message.conversationId);
    const sequence = bound.sequence ?? message.sequence;
    const { revokerId, revokedAtMs } = bound;
    if (
      message.kind === "revoked" &&
      message.status === "server-confirmed" &&
      message.revokerId === revokerId &&
      message.revokedAtMs === revokedAtMs &&
      message.sequence === sequence
    ) {
      return message;
    }
    const revoked = revokedForm(message, { revokerId, revokedAtMs, sequence });
    this.remember(revoked);
    return revoked;
  }

  #redactQuote(message: ChatMessage): ChatMessage {
    if (message.kind !== "text" || !message.replyTo) return message;
    const replyTo = this.redactReply(message.replyTo, message.recipient.kind);
    return replyTo === message.replyTo ? message : { ...message, replyTo };
  }

  /** A notice without a conversation belongs to the first one in which it matches. */
  #bind(entry: RevocationEntry, conversationId: string): RevocationEntry {
    if (entry.conversationId) return entry;
    const bound = { ...entry, conversationId };
    for (const entries of [
      this.#clients.get(entry.clientMsgId),
      entry.serverMsgId === undefined ? undefined : this.#servers.get(entry.serverMsgId),
    ]) {
      const index = entries?.indexOf(entry) ?? -1;
      if (entries && index >= 0) entries[index] = bound;
    }
    return bound;
  }
}

function enter(map: Map<string, RevocationEntry[]>, id: string, entry: RevocationEntry): void {
  const entries = map.get(id);
  if (!entries) {
    map.set(id, [entry]);
    return;
  }
  const index = entries.findIndex(
    (old) =>
      old.scopeKey === entry.scopeKey &&
      old.conversationId === entry.conversationId &&
      old.senderId === entry.senderId &&
      old.recipientKind === entry.recipientKind &&
      old.sequence === entry.sequence,
  );
  const old = entries[index];
  if (!old) {
    entries.push(entry);
    return;
  }
  entries[index] = {
    ...entry,
    revokerId: entry.revokerId ?? old.revokerId,
    revokedAtMs: entry.revokedAtMs ?? old.revokedAtMs,
    sourceSentAtMs: entry.sourceSentAtMs ?? old.sourceSentAtMs,
  };
}

function revokes(entry: RevocationEntry, reference: ReplyIdentity, kind: RecipientKind): boolean {
  if (entry.scopeKey !== reference.scopeKey || entry.senderId !== reference.senderId) return false;
  if (entry.recipientKind !== kind) return false;
  if (entry.conversationId && entry.conversationId !== reference.conversationId) return false;
  const { sourceSentAtMs } = entry;
  const { sentAtMs } = reference;
  if (sourceSentAtMs !== undefined && sentAtMs !== undefined && sourceSentAtMs !== sentAtMs) {
    return false;
  }
  if (!entry.sequence || entry.sequence === reference.sequence) return true;
  const sameTime = sourceSentAtMs !== undefined && sourceSentAtMs === sentAtMs;
  return !reference.sequence && (Boolean(entry.conversationId) || sameTime);
}

/** Whether a notice means this message; for notices that do not name their conversation. */
export function revocationMatchesMessage(notice: MessageRevocation, message: ChatMessage): boolean {
  if (
    notice.scopeKey !== message.scopeKey ||
    notice.clientMsgId !== message.clientMsgId ||
    notice.senderId !== message.senderId ||
    notice.recipientKind !== message.recipient.kind
  ) {
    return false;
  }
  if (notice.conversationId && notice.conversationId !== message.conversationId) return false;
  const sameTime = notice.sourceSentAtMs === message.sentAtMs;
  if (notice.sourceSentAtMs !== undefined && !sameTime) return false;
  if (message.sequence) return message.sequence === notice.sequence;
  return notice.conversationId !== undefined || sameTime;
}
