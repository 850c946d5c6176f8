import { MAX_TIME_MS } from "../kernel/limits";
import {
  type ChatMessage,
  createReplyReference,
  type RevokedMessage,
  toRevokedMessage,
} from "../messages/chatMessage";
import {
  type MessageRevocation,
  MessageRevocationRegistry,
  MessageRevocationSchema,
} from "../messages/MessageRevocationRegistry";
import { confirmsReply, type ReplyReference } from "../messages/replyReference";
import { SessionType } from "./library/values";
import { isCount, isWireRecord, type WireRecord } from "./wireChecks";

type RecipientKind = ChatMessage["recipient"]["kind"];

/**
 * What the adapter remembers of a session's messages: the real state of quoted messages, which
 * messages a revocation names, and whether a message is still what the screen shows.
 */
export class OpenImMessageState {
  readonly #known = new Map<string, ChatMessage>();
  readonly #revocations = new MessageRevocationRegistry();
  readonly #unavailableQuotes = new Set<string>();
  /** The time of each chat's last message. */
  readonly #latest = new Map<string, number>();

  key(conversationId: string, clientMsgId: string): string {
    return JSON.stringify([conversationId, clientMsgId]);
  }

  redactReply(
    reference: ReplyReference | undefined,
    kind: RecipientKind,
  ): ReplyReference | undefined {
    return reference && this.#revocations.redactReply(reference, kind);
  }

  /** Whether the quote of a sent message is the one that was asked for. */
  confirmsReply(
    sent: ReplyReference | undefined,
    requested: ReplyReference | undefined,
    kind: RecipientKind,
  ): boolean {
    return confirmsReply(this.redactReply(sent, kind), this.redactReply(requested, kind));
  }

  quoteUnavailable(conversationId: string, clientMsgId: string): void {
    this.#unavailableQuotes.add(this.key(conversationId, clientMsgId));
  }

  replyReference(quoted: ChatMessage): ReplyReference {
    const identity = replyIdentity(quoted);
    if (quoted.kind === "revoked") return { ...identity, state: "revoked" };

    const stored = this.get(quoted.conversationId, quoted.clientMsgId);
    if (stored && !isSameMessage(stored, quoted)) {
      throw new Error("引用快照与真实原消息身份不一致。");
    }
    if (stored?.kind === "revoked") return { ...identity, state: "revoked" };
    const isMissing = this.#unavailableQuotes.has(
      this.key(quoted.conversationId, quoted.clientMsgId),
    );
    if (stored?.kind !== "text" || stored.status !== "server-confirmed" || isMissing) {
      return { ...identity, state: "unavailable" };
    }
    return createReplyReference(stored);
  }

  get(conversationId: string, clientMsgId: string): ChatMessage | undefined {
    const stored = this.#known.get(this.key(conversationId, clientMsgId));
    return stored && this.#revocations.redactNormalized(stored);
  }

  /** A new message follows all others, though the clock was ahead when they were written. */
  timeOfNew(conversationId: string, now: number): number {
    return Math.max(now, (this.#latest.get(conversationId) ?? 0) + 1);
  }

  remember(message: ChatMessage): ChatMessage {
    const { conversationId, sentAtMs } = message;
    this.#latest.set(conversationId, Math.max(sentAtMs, this.#latest.get(conversationId) ?? 0));
    const key = this.key(conversationId, message.clientMsgId);
    const earlier = this.#known.get(key);
    if (earlier?.kind === "revoked") this.#revocations.remember(earlier);
    const stored = this.#revocations.redact(message);
    this.#unavailableQuotes.delete(key);
    this.#known.set(key, stored);
    return stored;
  }

  receiveRevocation(value: unknown, scopeKey: string, conversationId?: string): MessageRevocation {
    const notice = noticeRecord(value);
    const sourceSentAtMs = notice.sourceMessageSendTime;
    const revocation = MessageRevocationSchema.parse({
      scopeKey,
      clientMsgId: notice.clientMsgID,
      senderId: notice.sourceMessageSendID,
      sequence: notice.seq,
      recipientKind: noticeRecipientKind(notice),
      revokerId: notice.revokerID,
      revokedAtMs: revokedTime(notice.revokeTime),
      sourceSentAtMs,
      ...(conversationId !== undefined && { conversationId }),
    });
    if (!isCount(sourceSentAtMs)) throw new Error("撤回通知缺少有效的原消息时间。");

    const source = this.#findRevoked(revocation, sourceSentAtMs);
    const located = source ? { ...revocation, conversationId: source.conversationId } : revocation;
    this.#revocations.add(located);
    this.#redactKnown(located);
    return located;
  }

  /** The revoked form of a message whose record says that it was revoked. */
  revoked(message: ChatMessage, raw: WireRecord, store = true): RevokedMessage {
    if (!store) return toRevokedMessage(message);

    const notice = revocationNotice(raw);
    const revocation = notice && this.#matchingRevocation(notice, message);
    const revoked = toRevokedMessage(
      message,
      revocation && {
        revokerId: revocation.revokerId,
        revokedAtMs: revocation.revokedAtMs,
        sequence: revocation.sequence,
      },
    );
    this.#revocations.remember(revoked);
    this.#known.set(this.key(revoked.conversationId, revoked.clientMsgId), revoked);
    return revoked;
  }

  #findRevoked(revocation: MessageRevocation, sentAtMs: number): ChatMessage | undefined {
    const { conversationId, clientMsgId } = revocation;
    const matches: ChatMessage[] = [];
    if (conversationId === undefined) {
      for (const message of this.#known.values()) {
        if (isRevokedBy(message, revocation)) matches.push(message);
      }
    } else {
      const message = this.#known.get(this.key(conversationId, clientMsgId));
      if (message && isRevokedBy(message, revocation)) matches.push(message);
    }
    const sources = matches.filter((message) => message.sentAtMs === sentAtMs);
    if (sources.length > 1) throw new Error("撤回通知无法唯一对应已加载会话。");
    if (matches.length > 0 && sources.length === 0) {
      throw new Error("撤回通知与原消息时间不一致。");
    }
    return sources[0];
  }

  #redactKnown({ scopeKey, conversationId, clientMsgId }: MessageRevocation): void {
    for (const [key, message] of this.#known) {
      if (message.scopeKey !== scopeKey || !isAbout(message, clientMsgId)) continue;
      if (conversationId !== undefined && message.conversationId !== conversationId) continue;
      const redacted = this.#revocations.redactNormalized(message);
      if (redacted !== message) this.#known.set(key, redacted);
    }
  }

  #matchingRevocation(notice: WireRecord, message: ChatMessage): MessageRevocation | undefined {
    if (!("clientMsgID" in notice) && !("sourceMessageSendID" in notice)) return undefined;
    const agrees =
      notice.clientMsgID === message.clientMsgId &&
      notice.sourceMessageSendID === message.senderId &&
      notice.sourceMessageSendTime === message.sentAtMs &&
      (!message.sequence || notice.seq === message.sequence) &&
      notice.sessionType === sessionTypeOf(message.recipient.kind);
    if (!agrees) throw new Error("撤回消息详情与原消息不一致。");

    const revocation = this.receiveRevocation(notice, message.scopeKey, message.conversationId);
    if (!isRevokedBy(message, revocation)) throw new Error("撤回消息详情与原消息不一致。");
    return revocation;
  }
}

/** Older services write seconds. */
export function revokedTime(value: unknown): number {
  if (isCount(value)) {
    const time = value < 1_000_000_000_000 ? value * 1000 : value;
    if (isCount(time) && time <= MAX_TIME_MS) return time;
  }
  throw new Error("撤回通知时间无效。");
}

function replyIdentity(quoted: ChatMessage) {
  const { scopeKey, conversationId, clientMsgId, senderId, sentAtMs } = quoted;
  return {
    scopeKey,
    conversationId,
    clientMsgId,
    senderId,
    sentAtMs,
    ...(quoted.senderName !== undefined && { senderName: quoted.senderName }),
    ...(quoted.serverMsgId !== undefined && { serverMsgId: quoted.serverMsgId }),
    ...(quoted.sequence !== undefined && { sequence: quoted.sequence }),
  };
}

function isSameMessage(stored: ChatMessage, quoted: ChatMessage): boolean {
  return (
    stored.scopeKey === quoted.scopeKey &&
    stored.senderId === quoted.senderId &&
    stored.sentAtMs === quoted.sentAtMs &&
    stored.recipient.kind === quoted.recipient.kind &&
    stored.recipient.id === quoted.recipient.id &&
    (!stored.sequence || !quoted.sequence || stored.sequence === quoted.sequence) &&
    (!stored.serverMsgId || !quoted.serverMsgId || stored.serverMsgId === quoted.serverMsgId)
  );
}

/** Whether it is that message, or quotes it. */
function isAbout(message: ChatMessage, clientMsgId: string): boolean {
  if (message.clientMsgId === clientMsgId) return true;
  return message.kind === "text" && message.replyTo?.clientMsgId === clientMsgId;
}

function isRevokedBy(message: ChatMessage, revocation: MessageRevocation): boolean {
  return (
    message.clientMsgId === revocation.clientMsgId &&
    message.scopeKey === revocation.scopeKey &&
    message.senderId === revocation.senderId &&
    (!message.sequence || message.sequence === revocation.sequence) &&
    message.recipient.kind === revocation.recipientKind &&
    (revocation.conversationId === undefined ||
      revocation.conversationId === message.conversationId)
  );
}

function sessionTypeOf(kind: RecipientKind): number {
  return kind === "user" ? SessionType.Single : SessionType.Group;
}

function noticeRecord(value: unknown): WireRecord {
  if (!isWireRecord(value)) throw new Error("撤回通知格式无效。");
  return value;
}

function noticeRecipientKind(notice: WireRecord): RecipientKind {
  if (notice.sessionType === SessionType.Single) return "user";
  if (notice.sessionType === SessionType.Group) return "group";
  throw new Error("撤回通知的会话类型无效。");
}

function revocationNotice(raw: WireRecord): WireRecord | undefined {
  const element = raw.notificationElem;
  const detail =
    element === undefined || element === null ? undefined : noticeRecord(element).detail;
  const text = detail ?? raw.content;
  if (typeof text !== "string" || text === "") return undefined;
  let notice: unknown;
  try {
    notice = JSON.parse(text);
  } catch {
    throw new Error("撤回消息详情格式无效。");
  }
  return noticeRecord(notice);
}
