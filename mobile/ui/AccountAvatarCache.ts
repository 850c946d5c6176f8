/*
 * Caches the photos of people and groups, loads them on demand and tells listeners when one
 * changes. A call of load is answered by a fresh entry, a new read or a place in the queue; the
 * result goes through #renew, #publish or #fail, and #publish calls the listeners, who read the
 * entry with peek. Both kinds share the same maps, told apart by a key prefix. Subscriptions steer
 * the rest: a queued key without a listener is skipped, and entries without one are evicted first.
 * After close nothing is loaded or published.
 */
import { CoreError } from "../../core/kernel/CoreError";
import {
  type AvatarApi,
  type AvatarDownload,
  type AvatarEntry,
  FRESH_MS,
  readGroupAvatar,
  readPersonAvatar,
} from "./avatarReads";
import { ChatRowSubscriptions } from "./lists/ChatRowSubscriptions";

export interface AvatarDevice {
  readonly download: AvatarDownload;
  readonly diagnose: (stage: string, details: () => Record<string, unknown>) => void;
}

export interface AvatarCacheOptions {
  /** The server has photos of groups. */
  readonly groups: boolean;
  readonly instanceId: string | undefined;
  readonly groupRevision?: number;
  readonly contactsRevision?: number;
}

/**
 * For this long a failure counts as fresh, so rows drawn again and again don't repeat a request
 * that has just failed.
 */
const FAILED_MS = 10_000;
/** Changes that come in a row are answered together. */
const CHANGED_MS = 500;
const MAX_PHOTOS = 128;
/**
 * Whichever limit is passed first, this one or the number of photos, starts the eviction.
 */
const MAX_PHOTO_BYTES = 12 * 1024 * 1024;
const MAX_OTHERS = 24;
const MAX_QUEUE = 24;
const MAX_LOADS = 6;

/**
 * #start also compares these objects by identity, to tell its own load from a later one for the
 * same key.
 */
interface Load {
  readonly controller: AbortController;
  readonly version: string | undefined;
}

let cachesMade = 0;

/** The photos of one login: people in memory, groups in files, loads few at a time. */
export class AccountAvatarCache {
  readonly diagnosticId: number;
  groupRevision: number;
  readonly #api: AvatarApi;
  readonly #options: AvatarCacheOptions;
  readonly #device: AvatarDevice;
  /** Least recently used first. */
  readonly #photos = new Map<string, AvatarEntry>();
  /**
   * The sum of memoryBytes in #photos. Whatever adds or removes a photo must change it too, or
   * eviction starts too early or too late.
   */
  #photoBytes = 0;
  /** Photos of groups and failures, oldest first. */
  readonly #others = new Map<string, AvatarEntry>();
  /**
   * At most one load for a key. Aborted loads leave at once but count in #running until they
   * settle, so this map can be smaller than that number.
   */
  readonly #pending = new Map<string, Load>();
  readonly #queue = new Map<string, { version: string | undefined; refresh: boolean }>();
  readonly #shown = new ChatRowSubscriptions();
  #running = 0;
  #closed = false;
  #contactsRevision: number;
  /**
   * The test function itself is the key, so there is at most one timer for groups and one for
   * people.
   */
  readonly #changed = new Map<typeof isGroup, ReturnType<typeof setTimeout>>();

  constructor(api: AvatarApi, options: AvatarCacheOptions, device: AvatarDevice) {
    this.#api = api;
    this.#options = options;
    this.#device = device;
    cachesMade += 1;
    this.diagnosticId = cachesMade;
    this.groupRevision = options.groupRevision ?? 0;
    this.#contactsRevision = options.contactsRevision ?? 0;
    this.#trace("open");
  }

  /**
   * Gives expired entries too, so an old photo can stay on screen while a new one is fetched. It
   * doesn't count as a use for the eviction order.
   */
  peek(key: string): AvatarEntry | undefined {
    return this.#photos.get(key) ?? this.#others.get(key);
  }

  /** Sees to it that a fresh photo, or a fresh failure, is there or on its way. */
  load(key: string, version?: string, refresh = false): void {
    if (this.#closed || !this.#accepts(key)) return;
    const underway = this.#pending.get(key);
    if (underway) {
      // A load for "a" also answers calls for "a" or for no version, even with refresh. A call for
      // "b" aborts it and goes on below; the aborted one keeps its slot until it settles, so the
      // new one may have to queue.
      if (version === undefined || version === underway.version) return;
      underway.controller.abort();
      this.#pending.delete(key);
    }
    const held = this.peek(key);
    if (!refresh && held && isFresh(held, version)) {
      this.#touch(key, held);
      return;
    }
    // A queued key gets its held entry looked up again when its turn comes, since that entry may
    // be gone by then.
    if (this.#running >= MAX_LOADS) this.#enqueue(key, version, refresh);
    else void this.#start(key, version, held);
  }

  /** Calls the listener whenever the photo of the key changes or goes; returns the end of it. */
  subscribe(key: string, listener: () => void): () => void {
    const remove = this.#shown.subscribe(key, listener);
    this.#trace("subscribe", key);
    let subscribed = true;
    return () => {
      // A second call must do nothing, or it could abandon a load that a later subscriber is
      // waiting for.
      if (!subscribed) return;
      subscribed = false;
      remove();
      this.#trace("unsubscribe", key);
      if (!this.#isShown(key)) this.#abandon(key);
    };
  }

  /** When the account's groups have changed their photos are asked for again; until the answer they stay. */
  invalidateGroups(revision: number): void {
    // The constructor takes the first revision from its options, so being told the same number
    // again reloads nothing.
    if (revision === this.groupRevision) return;
    this.groupRevision = revision;
    this.#reloadSoon(isGroup);
  }

  /** The same for people, when somebody among the contacts has changed. */
  invalidatePeople(revision: number): void {
    if (revision === this.#contactsRevision) return;
    this.#contactsRevision = revision;
    this.#reloadSoon(isPerson);
  }

  close(): void {
    this.#trace("close");
    // Set before the aborts, so that loads which settle later can neither publish nor start queued
    // ones.
    this.#closed = true;
    for (const timer of this.#changed.values()) clearTimeout(timer);
    for (const { controller } of this.#pending.values()) controller.abort();
    this.#pending.clear();
    this.#queue.clear();
    this.#photos.clear();
    this.#photoBytes = 0;
    // These go through #drop because it runs their cleanup, which clearing the map would not.
    for (const key of [...this.#others.keys()]) this.#drop(key);
    this.#shown.listeners.clear();
  }

  #reloadSoon(isConcerned: typeof isGroup): void {
    // The first change starts the timer and later ones join it without extending it: changes at 0,
    // 200 and 400 ms give one reload at 500 ms.
    if (this.#changed.has(isConcerned)) return;
    this.#changed.set(
      isConcerned,
      setTimeout(() => {
        this.#changed.delete(isConcerned);
        this.#reload(isConcerned);
      }, CHANGED_MS),
    );
  }

  #reload(isConcerned: typeof isGroup): void {
    // What is on its way may have been read before the change.
    for (const key of [...this.#pending.keys()].filter(isConcerned)) this.#abandon(key);
    // Expiring the entries instead of dropping them keeps the old photos on screen until an answer
    // comes. Keys without a listener are read again when load is next called for them.
    for (const [key, entry] of [...this.#photos, ...this.#others]) {
      if (isConcerned(key)) entry.expiresAtMs = 0;
    }
    for (const key of [...this.#shown.listeners.keys()].filter(isConcerned)) {
      // With the version that is shown: without a connection that one stays.
      this.load(key, this.peek(key)?.version);
    }
  }

  #accepts(key: string): boolean {
    // Without an instance id or group support, group keys are refused here and never reach the
    // queue.
    if (isGroup(key) && !(this.#options.groups && this.#options.instanceId)) return false;
    const id = isGroup(key) ? groupIdOf(key) : key;
    return id.length > 0 && id.length <= 256 && !/[\u0000-\u001f\u007f]/.test(id);
  }

  #enqueue(key: string, version: string | undefined, refresh: boolean): void {
    // Setting an existing key would leave it in its old place; deleting it first moves it to the
    // end. When a 25th key comes, the one at the front is forgotten until load is called for it
    // again.
    this.#queue.delete(key);
    this.#queue.set(key, { version, refresh });
    for (const oldest of this.#queue.keys()) {
      if (this.#queue.size <= MAX_QUEUE) return;
      this.#queue.delete(oldest);
    }
  }

  async #start(
    key: string,
    version: string | undefined,
    held: AvatarEntry | undefined,
  ): Promise<void> {
    const controller = new AbortController();
    const { signal } = controller;
    const load = { controller, version };
    this.#pending.set(key, load);
    // Counted before the first await, so the loop in #startQueued sees the slot taken as soon as
    // load returns.
    this.#running += 1;
    this.#trace("load", key);
    const { download } = this.#device;
    try {
      const entry = isGroup(key)
        ? await readGroupAvatar(
            this.#api,
            groupIdOf(key),
            this.#options.instanceId,
            signal,
            held,
            download,
          )
        : await readPersonAvatar(this.#api, key, signal, held, this.diagnosticId);
      // An aborted load publishes nothing. An undefined result changes nothing either, while
      // getting the held object itself back means that the photo is still current.
      if (signal.aborted) await entry?.cleanup?.();
      else if (entry && entry === held) this.#renew(key, entry);
      else if (entry) this.#publish(key, entry);
    } catch (error) {
      // An abort is no failure: recorded as one, it would block the key for ten seconds when its
      // row comes back.
      if (!signal.aborted) this.#fail(key, version, held, error);
    }
    this.#running -= 1;
    // After an abort a newer load may stand under this key, and that one must stay.
    if (this.#pending.get(key) === load) this.#pending.delete(key);
    this.#startQueued();
  }

  /** The server still has the photo that is shown: nobody needs to draw anything anew. */
  #renew(key: string, entry: AvatarEntry): void {
    entry.expiresAtMs = Date.now() + FRESH_MS;
    // A person's photo that was evicted during the request is still in memory here, so it can be
    // put back.
    if (this.#photos.get(key) === entry) this.#touch(key, entry);
    // The file of a group's photo went with its entry.
    else if (!isGroup(key)) this.#publish(key, entry);
  }

  #fail(
    key: string,
    version: string | undefined,
    held: AvatarEntry | undefined,
    error: unknown,
  ): void {
    this.#trace("failure", key, error);
    const expiresAtMs = Date.now() + FAILED_MS;
    // For a person the held photo must have the very version asked for. If "v2" is held and a load
    // for "v2" times out, it stays and is retried after ten seconds; if the load was for "v3", a
    // failure without a photo replaces it.
    const isWanted = isGroup(key) || (version !== undefined && held?.version === version);
    const isKnownPhoto = held?.uri && held === this.peek(key) && isWanted;
    if (isKnownPhoto && isTransient(error)) held.expiresAtMs = expiresAtMs;
    else this.#publish(key, { version, expiresAtMs });
  }

  #startQueued(): void {
    while (!this.#closed && this.#running < MAX_LOADS) {
      const [next] = this.#queue;
      if (!next) return;
      const [key, { version, refresh }] = next;
      // Removed before the load, or the loop would meet the same key again. A key that nobody
      // listens to any more is dropped without a request.
      this.#queue.delete(key);
      if (this.#isShown(key)) this.load(key, version, refresh);
    }
  }

  #publish(key: string, entry: AvatarEntry): void {
    if (this.#closed) return;
    this.#trace("publish", key);
    // Clears the key from both maps, since a failure may replace a photo or the reverse, and takes
    // the old bytes off before the new ones are added.
    this.#drop(key);
    const isPhoto = entry.memoryBytes !== undefined;
    const entries = isPhoto ? this.#photos : this.#others;
    entries.set(key, entry);
    this.#photoBytes += entry.memoryBytes ?? 0;
    const isFull = () =>
      isPhoto
        ? entries.size > MAX_PHOTOS || this.#photoBytes > MAX_PHOTO_BYTES
        : entries.size > MAX_OTHERS;
    // The new entry can be the one evicted, if it has no listener and the older ones have. Each
    // round removes one entry, so the loop ends.
    while (isFull()) {
      const evicted = this.#evictionCandidate(entries);
      if (evicted === undefined) break;
      this.#trace("evict", evicted);
      this.#drop(evicted);
      this.#shown.notify(evicted);
    }
    this.#shown.notify(key);
  }

  /** The oldest entry that no screen shows, else the oldest failure, else the oldest of all. */
  #evictionCandidate(entries: ReadonlyMap<string, AvatarEntry>): string | undefined {
    // Map order serves as age: last use for photos, which #touch moves to the end, and time of
    // publishing for the others.
    const keys = [...entries.keys()];
    return (
      keys.find((key) => !this.#isShown(key)) ??
      keys.find((key) => entries.get(key)?.uri === undefined) ??
      keys[0]
    );
  }

  #drop(key: string): void {
    const photo = this.#photos.get(key);
    const other = this.#others.get(key);
    this.#photoBytes -= photo?.memoryBytes ?? 0;
    this.#photos.delete(key);
    this.#others.delete(key);
    // A file that can't be deleted lies in the cache directory, which the system clears.
    other?.cleanup?.().catch(() => undefined);
  }

  #abandon(key: string): void {
    this.#queue.delete(key);
    // The slot isn't given back here; #start does that when the aborted read settles.
    this.#pending.get(key)?.controller.abort();
    this.#pending.delete(key);
  }

  #touch(key: string, entry: AvatarEntry): void {
    // The delete fails for keys in #others, so those keep their order of arrival.
    if (this.#photos.delete(key)) this.#photos.set(key, entry);
  }

  #isShown(key: string): boolean {
    return this.#shown.listeners.has(key);
  }

  #trace(stage: string, key?: string, error?: unknown): void {
    // Passed as a function, so the details are built only if the receiver asks for them. They tell
    // the kind of key, not the key itself.
    this.#device.diagnose(stage, () => ({
      cache: this.diagnosticId,
      entries: this.#photos.size + this.#others.size,
      pending: this.#running,
      listeners:
        key === undefined
          ? this.#shown.listeners.size
          : (this.#shown.listeners.get(key)?.size ?? 0),
      ...(key !== undefined && {
        group: isGroup(key),
        image: this.peek(key)?.uri !== undefined,
      }),
      ...(error !== undefined && {
        code: error instanceof CoreError ? error.code : "UNKNOWN",
        ...(error instanceof CoreError && error.status !== undefined && { status: error.status }),
      }),
    }));
  }
}

/**
 * The prefix keeps a group and a person with the same id apart: group "42" is stored as
 * "group:42", and groupIdOf cuts it back to "42".
 */
export const groupKey = (groupId: string): string => `group:${groupId}`;
const isGroup = (key: string): boolean => key.startsWith("group:");
const isPerson = (key: string): boolean => !isGroup(key);
const groupIdOf = (key: string): string => key.slice("group:".length);

/**
 * Without a version any unexpired entry will do. A failure recorded for "v2" doesn't hold back a
 * load for "v3".
 */
const isFresh = (entry: AvatarEntry, version: string | undefined): boolean =>
  entry.expiresAtMs > Date.now() && (version === undefined || entry.version === version);

/**
 * After these errors a known photo may stay; any other error replaces it with a failure.
 */
const isTransient = (error: unknown): boolean =>
  error instanceof CoreError &&
  (error.code === "NETWORK_ERROR" || error.code === "REQUEST_TIMEOUT");
