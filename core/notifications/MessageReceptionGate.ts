import { z } from "zod";
import { isCanonicalAccountScopeKey } from "../kernel/accountScope";
import type { ImRecipient } from "../messages/recipient";
import type { ImClientEvent } from "../session/state/ImClient";

/** Names one received message to the notification layer. */
export const MessageReceptionReceiptSchema = z.strictObject({
  scopeKey: z.string().min(1).max(4096),
  conversationId: z.string().min(1).max(512),
  clientMsgId: z.string().min(1).max(256),
});

export type MessageReceptionReceipt = z.infer<typeof MessageReceptionReceiptSchema>;

export function parseMessageReceptionReceipt(value: unknown): MessageReceptionReceipt | undefined {
  const parsed = MessageReceptionReceiptSchema.safeParse(value);
  return parsed.success && isCanonicalAccountScopeKey(parsed.data.scopeKey)
    ? parsed.data
    : undefined;
}

/** The name of a received message inside the gate; none when the message can't be told apart. */
export function messageReceptionKey(target: ImRecipient, clientMsgId: string): string | undefined {
  const named = target.kind === "user" || target.kind === "group";
  if (!named || !hasIdLength(target.id) || !hasIdLength(clientMsgId)) return undefined;
  return JSON.stringify([target.kind, target.id, clientMsgId]);
}

function hasIdLength(id: unknown): boolean {
  return typeof id === "string" && id.length >= 1 && id.length <= 256;
}

type Key = string | undefined;

/**
 * Decides whether a received message is live. Only the first reception of a message, over a
 * connection that is up and fully synced, may raise an ordinary notification.
 */
export class MessageReceptionGate {
  readonly #maxPendingIdentities: number;
  readonly #now: () => number;
  readonly #replayTtlMs: number;

  #connected = false;
  #syncing = false;
  #ready = false;
  #epoch = 0;
  #ownerRevision = 0;
  #ownerStartEpoch = 0;

  /** How many decoding batches mark a key as not live. */
  readonly #nonLive = new Map<string, number>();
  /** Key to expiry time, oldest first. */
  readonly #received = new Map<string, number>();
  #nextExpiry = Number.POSITIVE_INFINITY;
  #overflowBatches = 0;

  constructor(maxPendingIdentities = 2048, now: () => number = Date.now, replayTtlMs = 86_400_000) {
    for (const bound of [maxPendingIdentities, replayTtlMs]) {
      if (!Number.isSafeInteger(bound) || bound < 1) {
        throw new Error("Invalid reception identity bound");
      }
    }
    this.#maxPendingIdentities = maxPendingIdentities;
    this.#now = now;
    this.#replayTtlMs = replayTtlMs;
  }

  observe(event: ImClientEvent): void {
    switch (event.type) {
      case "auth-expired":
        this.reset();
        return;
      case "connected":
        this.#connected = true;
        return;
      case "sync-completed":
        if (this.#connected && this.#syncing) {
          this.#syncing = false;
          this.#ready = true;
        }
        return;
      case "connecting":
      case "disconnected":
        this.#connected = false;
        this.#disrupt(false);
        return;
      case "sync-started":
        this.#disrupt(this.#connected);
        return;
      case "sync-failed":
        this.#disrupt(false);
    }
  }

  /** The epoch in which a message arrives, while receptions are live. */
  capture(): number | undefined {
    return this.#ready ? this.#epoch : undefined;
  }

  current(epoch: number | undefined): boolean {
    return epoch !== undefined && this.#ready && epoch === this.#epoch;
  }

  allows(epoch: number | undefined, key: Key): key is string {
    return (
      this.current(epoch) &&
      key !== undefined &&
      this.#overflowBatches === 0 &&
      !this.#nonLive.has(key)
    );
  }

  /** True exactly once for each message that is live. */
  claim(epoch: number | undefined, key: Key): boolean {
    if (!this.allows(epoch, key)) {
      if (this.#belongsToOwner(epoch)) this.rememberNonLive([key]);
      return false;
    }
    this.#expire();
    if (this.#received.has(key)) return false;
    this.#remember(key);
    return true;
  }

  rememberNonLive(keys: Iterable<Key>): void {
    this.#expire();
    for (const key of keys) {
      if (key !== undefined) this.#remember(key);
    }
  }

  hasSeen(key: string): boolean {
    this.#expire();
    return this.#received.has(key) || this.#nonLive.has(key);
  }

  /**
   * Marks messages that came outside live delivery while they are decoded, so that a live batch
   * beside them can't claim them. A batch that can't mark all of its messages blocks every claim.
   * Returns the release.
   */
  suppressWhileDecoding(keys: Iterable<Key>): () => void {
    const owner = this.#ownerRevision;
    const marked = new Set<string>();
    let overflowed = false;
    let counted = false;
    let released = false;

    const release = () => {
      if (released || owner !== this.#ownerRevision) return;
      released = true;
      for (const key of marked) {
        const count = this.#nonLive.get(key) ?? 0;
        if (count > 1) this.#nonLive.set(key, count - 1);
        else this.#nonLive.delete(key);
      }
      if (counted) this.#overflowBatches -= 1;
    };

    try {
      for (const key of keys) {
        if (owner !== this.#ownerRevision) return release;
        if (key !== undefined && marked.has(key)) continue;
        if (key === undefined || !this.#hasRoomToMark(key, marked.size)) {
          overflowed = true;
          continue;
        }
        marked.add(key);
        this.#nonLive.set(key, (this.#nonLive.get(key) ?? 0) + 1);
      }
    } catch (failure) {
      release();
      throw failure;
    }
    if (overflowed && owner === this.#ownerRevision) {
      counted = true;
      this.#overflowBatches += 1;
    }
    return release;
  }

  /** Begins a new owner: nothing of an earlier session counts any more. */
  reset(): void {
    this.#ownerRevision += 1;
    this.#connected = false;
    this.#disrupt(false);
    this.#ownerStartEpoch = this.#epoch;
    this.#nonLive.clear();
    this.#received.clear();
    this.#nextExpiry = Number.POSITIVE_INFINITY;
    this.#overflowBatches = 0;
  }

  #disrupt(syncing: boolean): void {
    this.#epoch += 1;
    this.#syncing = syncing;
    this.#ready = false;
  }

  #belongsToOwner(epoch: number | undefined): boolean {
    return (
      Number.isSafeInteger(epoch) &&
      (epoch as number) >= this.#ownerStartEpoch &&
      (epoch as number) <= this.#epoch
    );
  }

  #hasRoomToMark(key: string, markedInBatch: number): boolean {
    if (markedInBatch >= this.#maxPendingIdentities) return false;
    return this.#nonLive.has(key) || this.#nonLive.size < this.#maxPendingIdentities;
  }

  #remember(key: string): void {
    if (this.#received.has(key)) return;
    if (this.#received.size >= this.#maxPendingIdentities) {
      const [oldest] = this.#received.keys();
      if (oldest !== undefined) this.#received.delete(oldest);
    }
    const expiry = this.#now() + this.#replayTtlMs;
    this.#received.set(key, expiry);
    this.#nextExpiry = Math.min(this.#nextExpiry, expiry);
  }

  #expire(): void {
    const now = this.#now();
    if (now < this.#nextExpiry) return;
    this.#nextExpiry = Number.POSITIVE_INFINITY;
    for (const [key, expiry] of this.#received) {
      if (expiry <= now) this.#received.delete(key);
      else this.#nextExpiry = Math.min(this.#nextExpiry, expiry);
    }
  }
}
