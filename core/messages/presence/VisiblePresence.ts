import { type Listener, Listeners } from "../../../lib/subscribable";
import type { ApiClient } from "../../api/contract";
import type { UserPresence } from "../../api/presenceRecords";
import { ManagedUserIdSchema } from "../../api/safetyRecords";

type PresenceMap = ReadonlyMap<string, UserPresence>;

const FIRST_POLL_MS = 180;
const POLL_MS = 30_000;
const BATCH = 50;
const NOBODY: PresenceMap = new Map();

/** Asks the server who is online, only for the people on screen. */
export class VisiblePresence {
  readonly #api: Pick<ApiClient, "getPresence">;
  /** How many screens watch each user. */
  readonly #watches = new Map<string, number>();
  readonly #listeners = new Listeners();
  readonly #peerListeners = new Map<string, Listeners>();
  #value = NOBODY;
  #enabled: boolean | undefined;
  #active = false;
  /** Rises whenever a running poll must be ignored. */
  #epoch = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #request: AbortController | undefined;

  constructor(api: Pick<ApiClient, "getPresence">) {
    this.#api = api;
  }

  readonly snapshot = (): PresenceMap => this.#value;

  /** Whether the server tells presence at all; undefined while that is not known. */
  readonly enabledSnapshot = (): boolean | undefined => this.#enabled;

  readonly subscribe = this.#listeners.subscribe;

  /** Calls the listener only when what is known of this user changes. */
  readonly subscribePeer = (userId: string, listener: Listener): (() => void) => {
    let listeners = this.#peerListeners.get(userId);
    if (!listeners) {
      listeners = new Listeners();
      this.#peerListeners.set(userId, listeners);
    }
    const own = listeners;
    const unsubscribe = own.subscribe(listener);
    return () => {
      unsubscribe();
      if (own.size === 0 && this.#peerListeners.get(userId) === own) {
        this.#peerListeners.delete(userId);
      }
    };
  };

  emit(next: PresenceMap): void {
    const previous = this.#value;
    this.#value = next;
    for (const [userId, listeners] of [...this.#peerListeners]) {
      if (next.get(userId) !== previous.get(userId)) listeners.notify();
    }
    this.#listeners.notify();
  }

  watch(userId: string): () => void {
    if (!ManagedUserIdSchema.safeParse(userId).success) return () => undefined;
    this.#watches.set(userId, (this.#watches.get(userId) ?? 0) + 1);
    if (!this.#value.has(userId)) this.schedule(FIRST_POLL_MS);
    let isWatched = true;
    return () => {
      if (!isWatched) return;
      isWatched = false;
      this.#unwatch(userId);
    };
  }

  #unwatch(userId: string): void {
    const count = this.#watches.get(userId) ?? 0;
    if (count > 1) this.#watches.set(userId, count - 1);
    else this.#watches.delete(userId);
    if (this.#watches.size > 0) return;
    this.#stopPolling();
    this.emit(NOBODY);
  }

  setActive(active: boolean): void {
    if (active === this.#active) return;
    this.#active = active;
    this.#stopPolling();
    this.#enabled = undefined;
    this.emit(NOBODY);
    if (active) this.schedule(FIRST_POLL_MS);
  }

  schedule(delayMs: number): void {
    if (!this.#active || this.#watches.size === 0) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.refresh(), delayMs);
  }

  async refresh(): Promise<void> {
    if (!this.#active) return;
    this.#request?.abort();
    const request = new AbortController();
    this.#request = request;
    this.#epoch += 1;
    const epoch = this.#epoch;
    const asked = new Set(this.#watches.keys());
    let next = NOBODY;
    try {
      const found = await this.#read([...asked], epoch, request.signal);
      if (!found) return;
      next = found;
    } catch {
      // Presence is an extra: a failure shows nobody, and the next poll tries again.
      if (epoch !== this.#epoch) return;
      this.#enabled = undefined;
    }
    this.emit(next);
    if (epoch !== this.#epoch) return;
    // Whoever came on screen during the poll must not wait for the next regular one.
    const isComplete = [...this.#watches.keys()].every((userId) => asked.has(userId));
    this.schedule(isComplete ? POLL_MS : FIRST_POLL_MS);
  }

  /** Undefined when the poll was overtaken. */
  async #read(
    userIds: readonly string[],
    epoch: number,
    signal: AbortSignal,
  ): Promise<PresenceMap | undefined> {
    const found = new Map<string, UserPresence>();
    for (let start = 0; start < userIds.length; start += BATCH) {
      const answer = await this.#api.getPresence(userIds.slice(start, start + BATCH), signal);
      if (epoch !== this.#epoch || !this.#active) return undefined;
      this.#enabled = answer.enabled;
      if (!answer.enabled) return NOBODY;
      for (const presence of answer.items) {
        if (!this.#watches.has(presence.userId)) continue;
        const held = this.#value.get(presence.userId);
        found.set(presence.userId, held && samePresence(held, presence) ? held : presence);
      }
    }
    return found;
  }

  #stopPolling(): void {
    this.#epoch += 1;
    this.#request?.abort();
    clearTimeout(this.#timer);
  }

  dispose(): void {
    this.setActive(false);
    this.#watches.clear();
    this.#listeners.clear();
    this.#peerListeners.clear();
  }
}

function samePresence(a: UserPresence, b: UserPresence): boolean {
  if (a.status !== b.status) return false;
  return a.status !== "offline" || b.status !== "offline" || a.lastSeenAtMs === b.lastSeenAtMs;
}
