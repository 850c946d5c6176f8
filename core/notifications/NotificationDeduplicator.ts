/*
 * Keeps a bounded table of entries that record what has already happened for a message and which
 * delivery is running. A caller takes a claim with begin, asks canContinue while it works, and
 * ends with finish or fail; a claim that its entry no longer holds has no effect. Snapshots mark
 * the messages on screen as handled in bulk, and a revision counter tells whether the last such
 * pass still holds. Entries expire by time, but not while a delivery is pending.
 */
import type { AccountScope } from "../kernel/accountScope";
import type { ChatMessage } from "../messages/chatMessage";
import type { ConversationSummary } from "../messages/chats/ConversationSummary";
import {
  conversationChange,
  conversationPageAppended,
} from "../messages/chats/conversationChanges";
import { visitHistoryChanges } from "../messages/history/historyLog";
import type { SessionSnapshot } from "../session/state/SessionSnapshot";
import {
  type NotificationIdentity,
  notificationIdentity,
  notificationIdentityKey,
} from "./identity";

export interface DeduplicationEntry {
  expiresAt: number;
  delivered: boolean;
  presented: boolean;
  opened: boolean;
  sounded: boolean;
  /** The delivery in progress. */
  pending?: DeliveryClaim | undefined;
  /** The delivery whose own notification was presented while it was in progress. */
  presentationLease?: DeliveryClaim | undefined;
}

/** Compared by identity: only the very record that `begin` gave stands for a delivery. */
export interface DeliveryClaim {
  readonly key: string;
  readonly ownerId: string;
  readonly attempt: number;
}

type Snapshot = Pick<SessionSnapshot, "scope" | "generation" | "messages" | "conversations">;

/**
 * The last snapshot walked, kept by reference so that the next one can be compared with it and
 * only the difference visited.
 */
interface Baseline {
  messages: Snapshot["messages"];
  conversations: Snapshot["conversations"];
  scope: AccountScope;
  generation: number;
  revision: number;
}

/** Remembers for a day which messages were already notified of, so that none notifies twice. */
export class NotificationDeduplicator {
  readonly #now: () => number;
  readonly #maxEntries: number;
  readonly #ttlMs: number;
  /** Oldest first. */
  readonly #entries = new Map<string, DeduplicationEntry>();
  #ownerId = "";
  #attempt = 0;
  /**
   * No later than the expiry of any entry without a pending delivery, so pruning can return at
   * once before it. A deletion may leave it too early, which costs one extra walk.
   */
  #nextExpiry = Number.POSITIVE_INFINITY;
  /** Counts the changes that can undo an earlier suppression of everything on screen. */
  #revision = 0;
  #baseline: Baseline | undefined;
  /** The revision at which the table was full of suppressed entries: nothing can be added then. */
  #fullSuppressionRevision: number | undefined;

  constructor(now: () => number = Date.now, { maxEntries = 2048, ttlMs = 86_400_000 } = {}) {
    for (const bound of [maxEntries, ttlMs]) {
      if (!Number.isSafeInteger(bound) || bound < 1) {
        throw new Error("Invalid notification deduplication bounds");
      }
    }
    this.#now = now;
    this.#maxEntries = maxEntries;
    this.#ttlMs = ttlMs;
  }

  /**
   * Voids the claims of the earlier owner. Entries with a flag stay, so a delivered message isn't
   * delivered again under the new owner; the others are deleted and may be tried again. With
   * clear, everything is forgotten even if the owner stays the same.
   */
  setOwner(ownerId: string, clear = false): void {
    if (clear || ownerId !== this.#ownerId) this.#baseline = undefined;
    if (clear) {
      this.#entries.clear();
      this.#nextExpiry = Number.POSITIVE_INFINITY;
      this.#revision += 1;
    }
    if (ownerId === this.#ownerId) return;
    this.#ownerId = ownerId;
    this.#revision += 1;
    for (const [key, entry] of this.#entries) {
      entry.pending = undefined;
      entry.presentationLease = undefined;
      if (hasFlag(entry)) this.#expectExpiry(entry);
      else this.#entries.delete(key);
    }
  }

  /** `evict`: make room for a new entry by dropping the oldest one without a delivery in progress. */
  entry(identity: NotificationIdentity, evict = true): DeduplicationEntry | undefined {
    const now = this.#now();
    this.#pruneExpired(now);
    const key = notificationIdentityKey(identity);
    const known = this.#entries.get(key);
    if (known) return known;
    if (!this.hasHistorySpace && evict) this.#evictOldest();
    // Still full when evict is false, or when every entry has a delivery in progress.
    if (!this.hasHistorySpace) return undefined;
    const entry = {
      expiresAt: now + this.#ttlMs,
      delivered: false,
      presented: false,
      opened: false,
      sounded: false,
    };
    this.#entries.set(key, entry);
    this.#expectExpiry(entry);
    // A new entry may have pushed out a suppressed message, so the next snapshot must be walked in
    // full. Suppression passes false; otherwise each walk would outdate its own baseline.
    if (evict) this.#revision += 1;
    return entry;
  }

  /**
   * Prunes first, because an expiry counts as a change too.
   */
  get suppressionRevision(): number {
    this.#pruneExpired(this.#now());
    return this.#revision;
  }

  get hasHistorySpace(): boolean {
    return this.#entries.size < this.#maxEntries;
  }

  /**
   * Neither prunes nor creates an entry, so it tests the expiry itself. Presented and opened
   * messages count as well, since both set delivered.
   */
  isTerminal(identity: NotificationIdentity): boolean {
    const entry = this.#entries.get(notificationIdentityKey(identity));
    return entry?.delivered === true && entry.expiresAt > this.#now();
  }

  begin(identity: NotificationIdentity): DeliveryClaim | undefined {
    const entry = this.entry(identity);
    if (!this.#ownerId || !entry || entry.delivered || entry.pending) return undefined;
    this.#attempt += 1;
    const key = notificationIdentityKey(identity);
    entry.pending = Object.freeze({ key, ownerId: this.#ownerId, attempt: this.#attempt });
    return entry.pending;
  }

  finish(claim: DeliveryClaim): boolean {
    const entry = this.#claimed(claim);
    if (!entry) return false;
    entry.pending = undefined;
    this.#expectExpiry(entry);
    entry.delivered = true;
    return true;
  }

  /**
   * A delivered entry normally stops its delivery. The lease is the exception: it shows that the
   * notification presented was this delivery's own.
   */
  canContinue(claim: DeliveryClaim): boolean {
    const entry = this.#claimed(claim);
    if (!entry || entry.expiresAt <= this.#now()) return false;
    return !entry.delivered || entry.presentationLease === claim;
  }

  /** A message that nobody was told of may be tried again. */
  fail(claim: DeliveryClaim): void {
    const entry = this.#claimed(claim);
    if (!entry) return;
    entry.pending = undefined;
    if (hasFlag(entry)) {
      this.#expectExpiry(entry);
      return;
    }
    // The entry held nothing but the failed claim. Deleting it frees a place that a message on
    // screen may need, so the revision goes up.
    this.#entries.delete(claim.key);
    this.#revision += 1;
  }

  /**
   * In a full table a new identity is left out rather than pushing out a remembered one. Clearing
   * the lease stops a delivery under way at its next canContinue.
   */
  suppress(identity: NotificationIdentity): void {
    const entry = this.entry(identity, false);
    if (!entry) return;
    entry.delivered = true;
    entry.presented = true;
    entry.presentationLease = undefined;
  }

  present(identity: NotificationIdentity, ownerId?: string): boolean {
    const entry = this.entry(identity);
    if (!entry || entry.presented) return false;
    entry.presented = true;
    entry.delivered = true;
    entry.presentationLease = entry.pending?.ownerId === ownerId ? entry.pending : undefined;
    return true;
  }

  open(identity: NotificationIdentity): boolean {
    const entry = this.entry(identity);
    if (!entry || entry.opened) return false;
    entry.opened = true;
    entry.delivered = true;
    return true;
  }

  /**
   * Leaves delivered alone, so a sound doesn't stop the delivery of the same message.
   */
  sound(identity: NotificationIdentity): boolean {
    const entry = this.entry(identity);
    if (!entry || entry.sounded) return false;
    entry.sounded = true;
    return true;
  }

  /** Marks everything that the snapshot shows as handled. Visits only what changed since the last one. */
  rememberSnapshot(snapshot: Snapshot | undefined): void {
    if (!snapshot?.scope) {
      this.#baseline = undefined;
      return;
    }
    const revision = this.suppressionRevision;
    // Nothing has changed since the table was full of suppressed entries, so another walk could
    // add nothing.
    if (this.#fullSuppressionRevision === revision) return;
    const { scope, generation, messages, conversations } = snapshot;
    const known = this.#baseline;
    const isKnown =
      known?.revision === revision && known.scope === scope && known.generation === generation;
    const baseline = isKnown ? known : undefined;
    // Arrays are compared by reference, so a list changed in place would pass for unchanged.
    if (baseline?.messages === messages && baseline.conversations === conversations) return;

    const isFull = this.#fullTest(revision);
    const suppress = (message: ChatMessage | undefined) => {
      if (!isShown(message, scope)) return;
      const { conversationId, clientMsgId } = message;
      const identity = notificationIdentity(scope, generation, conversationId, clientMsgId);
      if (identity) this.suppress(identity);
    };
    if (baseline?.conversations !== conversations) {
      suppressHeads(baseline?.conversations, conversations, suppress, isFull);
    }
    const isVisited = visitHistoryChanges(baseline?.messages, messages, suppress, true);
    if (!isVisited) {
      // Without a usable difference the whole list is walked, newest first, so that limited room
      // goes to the newest messages.
      for (let index = messages.length - 1; index >= 0 && !isFull(); index -= 1) {
        suppress(messages[index]);
      }
      // Called for its effect: the loop ends without a test after the last message, and this
      // records a table that is full by then.
      isFull();
    }
    // Messages may have been left out of a full table, so a later snapshot must not be compared
    // with this one.
    this.#baseline =
      this.#fullSuppressionRevision === revision
        ? undefined
        : { messages, conversations, scope, generation, revision };
  }

  /** Whether every entry is suppressed and none can be added; looked at once in each walk. */
  #fullTest(revision: number): () => boolean {
    let answer: boolean | undefined;
    return () => {
      if (this.hasHistorySpace) return false;
      answer ??= [...this.#entries.values()].every(
        (entry) => entry.delivered && entry.presented && !entry.presentationLease,
      );
      if (answer) this.#fullSuppressionRevision = revision;
      return answer;
    };
  }

  #claimed(claim: DeliveryClaim): DeduplicationEntry | undefined {
    const entry = this.#entries.get(claim.key);
    return claim.ownerId === this.#ownerId && entry?.pending === claim ? entry : undefined;
  }

  #expectExpiry({ expiresAt }: DeduplicationEntry): void {
    this.#nextExpiry = Math.min(this.#nextExpiry, expiresAt);
  }

  #evictOldest(): void {
    for (const [key, entry] of this.#entries) {
      if (entry.pending) continue;
      this.#entries.delete(key);
      return;
    }
  }

  #pruneExpired(now: number): void {
    // With NaN both time comparisons would be false, and every entry without a pending delivery
    // would be deleted.
    if (Number.isNaN(now) || now < this.#nextExpiry) return;
    this.#nextExpiry = Number.POSITIVE_INFINITY;
    for (const [key, entry] of this.#entries) {
      // Its expiry stays out of the bound here; finish, fail or a change of owner puts it back if
      // the entry is kept.
      if (entry.pending) continue;
      if (entry.expiresAt > now) {
        this.#expectExpiry(entry);
        continue;
      }
      this.#entries.delete(key);
      // The forgotten message may still be on screen, so the next snapshot has to suppress it
      // again.
      this.#revision += 1;
    }
  }
}

function hasFlag(entry: DeduplicationEntry): boolean {
  return entry.delivered || entry.presented || entry.opened || entry.sounded;
}

function isShown(message: ChatMessage | undefined, scope: AccountScope): message is ChatMessage {
  return message?.status === "server-confirmed" && message.scopeKey === scope.scopeKey;
}

/**
 * Visits one row for a single change, and only the new rows for an appended page: a list grown
 * from 20 to 50 rows is walked from index 49 down to 20. Otherwise it walks all rows from the end
 * until the table is full.
 */
function suppressHeads(
  previous: readonly ConversationSummary[] | undefined,
  next: readonly ConversationSummary[],
  suppress: (message: ChatMessage | undefined) => void,
  isFull: () => boolean,
): void {
  const change = conversationChange(previous, next);
  if (change) {
    const latest = change.current.latestMessage;
    if (!isSameConfirmed(latest, change.previous?.latestMessage)) suppress(latest);
    return;
  }
  const isAppended = conversationPageAppended(previous, next);
  const first = isAppended ? (previous?.length ?? 0) : 0;
  for (let index = next.length - 1; index >= first; index -= 1) {
    if (!isAppended && isFull()) return;
    suppress(next[index]?.latestMessage);
  }
}

/**
 * Both sides must be confirmed, so a latest message that goes from pending to confirmed counts as
 * new and is suppressed.
 */
function isSameConfirmed(a: ChatMessage | undefined, b: ChatMessage | undefined): boolean {
  return (
    a !== undefined &&
    b?.status === "server-confirmed" &&
    a.status === "server-confirmed" &&
    a.clientMsgId === b.clientMsgId &&
    a.conversationId === b.conversationId &&
    a.scopeKey === b.scopeKey
  );
}
