import {
  type NotificationIdentity,
  notificationIdentityKey,
} from "../../../core/notifications/identity";

interface LiveReceipt {
  readonly identity: NotificationIdentity;
  readonly receivedAt: number;
  expiresAt: number;
  /** Its chat was muted; another device may have changed that. */
  readonly isMuted: boolean;
}

/** Whoever comes back to hundreds of messages is told of the newest: a phone shows no more. */
const MAX_RECEIPTS = 20;
const LIVE_MS = 30_000;
/** What came while the connection was away has to wait for its return. */
const RECOVERED_MS = 120_000;

/** Messages that were received and that nobody was told of yet, the oldest first. */
export class LiveReceipts {
  readonly #receipts = new Map<string, LiveReceipt>();
  #latest = Number.NEGATIVE_INFINITY;
  #nextExpiry = Number.POSITIVE_INFINITY;

  get size(): number {
    return this.#receipts.size;
  }

  identities(): NotificationIdentity[] {
    return [...this.#receipts.values()].map(({ identity }) => identity);
  }

  has(identity: NotificationIdentity): boolean {
    return this.#receipts.has(notificationIdentityKey(identity));
  }

  add(
    identity: NotificationIdentity,
    now: number,
    { isRecovered, isMuted }: { readonly isRecovered: boolean; readonly isMuted: boolean },
  ): boolean {
    if (!Number.isFinite(now)) return false;
    const expiresAt = now + (isRecovered ? RECOVERED_MS : LIVE_MS);
    const receipt = { identity, receivedAt: now, expiresAt, isMuted };
    this.#receipts.set(notificationIdentityKey(identity), receipt);
    this.#expect(now, expiresAt);
    if (this.size > MAX_RECEIPTS) this.#dropOldest();
    return true;
  }

  /** Muted chats, and one that says much, must not hide the one message of another. */
  #dropOldest(): void {
    const all = [...this.#receipts.values()];
    const isFollowed = ({ identity: { conversationId } }: LiveReceipt, index: number) =>
      all.findLastIndex(({ identity }) => identity.conversationId === conversationId) > index;
    const oldest = all.find(({ isMuted }) => isMuted) ?? all.find(isFollowed) ?? all[0];
    if (oldest) this.delete(oldest.identity);
  }

  delete(identity: NotificationIdentity): void {
    this.#receipts.delete(notificationIdentityKey(identity));
  }

  clear(): void {
    this.#receipts.clear();
    this.#forgetTimes();
  }

  /** Drops what is too old, and everything from the future of a clock that was put back. */
  prune(now: number): void {
    if (this.size === 0 || (now >= this.#latest && now < this.#nextExpiry)) return;
    this.#forgetTimes();
    for (const [key, { receivedAt, expiresAt }] of this.#receipts) {
      if (now >= receivedAt && now < expiresAt) this.#expect(receivedAt, expiresAt);
      else this.#receipts.delete(key);
    }
  }

  /** The connection went away under them: they are told of when it is back. */
  recoverAll(): void {
    for (const receipt of this.#receipts.values()) {
      receipt.expiresAt = receipt.receivedAt + RECOVERED_MS;
    }
  }

  #expect(receivedAt: number, expiresAt: number): void {
    this.#latest = Math.max(this.#latest, receivedAt);
    this.#nextExpiry = Math.min(this.#nextExpiry, expiresAt);
  }

  #forgetTimes(): void {
    this.#latest = Number.NEGATIVE_INFINITY;
    this.#nextExpiry = Number.POSITIVE_INFINITY;
  }
}
