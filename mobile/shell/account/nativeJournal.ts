/*
 * Stores a few entries per account in a key-value storage: an entry's JSON is cut into chunks, and
 * a manifest records its version, chunk count and digest. An operation enters through run, derives
 * the account's root key and calls recoverIndex, which first settles whatever an interrupted
 * operation left behind. Reading, saving and removing then load and check all entries the index
 * names, so one damaged entry fails the whole operation. Saving writes the staging record, chunks,
 * manifest and index in that order, and recovery depends on it.
 */
import type { AccountScope } from "../../../core/kernel/accountScope";
import { CoreError } from "../../../core/kernel/CoreError";
import { SerialQueue } from "../../../lib/serialQueue";
import type { Exclusively } from "../../../platform/doors";
import {
  createNativeJournalIndex,
  type EntryManifest,
  type JournalStorage,
  MAX_RECORD_LENGTH,
  slotKey,
  stagingKey,
} from "./nativeJournalIndex";

export interface JournalDevice {
  readonly storage: JournalStorage;
  readonly sha256Hex: (text: string) => Promise<string>;
  readonly randomUuid: () => string;
  /** Keeps other windows of the app out while an operation runs. */
  readonly exclusively?: Exclusively;
}

/** What one kind of journal keeps. */
export interface JournalKind<Entry> {
  /**
   * Starts the storage keys and also names the exclusive section in run, so two kinds must not
   * share one.
   */
  readonly prefix: string;
  readonly limit: number;
  readonly maxChunks: number;
  /** The message of every failure. */
  readonly failure: string;
  /**
   * Runs on candidates and on stored data alike. It must throw on bad input and give fields in a
   * stable order, since save compares entries by their JSON text.
   */
  readonly parse: (value: unknown) => Entry;
  readonly accountOf: (entry: Entry) => string;
  /** An account has one entry per target. */
  readonly targetOf: (entry: Entry) => string;
  readonly operationOf: (entry: Entry) => string;
}

interface Stored<Entry> {
  readonly slot: number;
  readonly entry: Entry;
  readonly manifest: EntryManifest;
}

/**
 * Applies to writing and to reading: with a smaller value, entries already stored with longer
 * chunks would be refused as invalid.
 */
const MAX_CHUNK_LENGTH = 500;
const HASH = /^[0-9a-f]{64}$/;

/**
 * Intents whose outcome is unknown, per account, in a storage that holds short texts only. Damaged data is
 * never skipped: it might be the one entry that keeps an operation from being sent twice.
 */
export function createNativeJournal<Entry>(kind: JournalKind<Entry>, device: JournalDevice) {
  const { storage, sha256Hex } = device;
  const queue = new SerialQueue();
  const index = createNativeJournalIndex({ storage, limit: kind.limit, manifest, erase });

  async function run<Result>(task: () => Promise<Result>): Promise<Result> {
    const { exclusively } = device;
    try {
      // The exclusive section spans the whole task, from recovery to the last write, so the slots
      // a task has read can't change under it.
      return await queue.run(() => (exclusively ? exclusively(kind.prefix, task) : task()));
    } catch {
      // Texts of the storage are not for the user, and every cause leads to the same next step.
      throw new CoreError("INVALID_RESPONSE", kind.failure);
    }
  }

  async function rootOf(scope: AccountScope): Promise<string> {
    const hash = await sha256Hex(scope.scopeKey);
    if (!HASH.test(hash)) throw new Error("Invalid digest");
    return kind.prefix + hash;
  }

  // Also reads the staging record, which has the same fields plus a slot that is dropped here. A
  // missing record is an error, because callers ask only for manifests that must exist.
  async function manifest(key: string): Promise<EntryManifest> {
    const text = await storage.get(key);
    if (text === null || text.length > MAX_RECORD_LENGTH) throw new Error("Invalid manifest");
    const { version, count, hash } = JSON.parse(text) as Record<keyof EntryManifest, unknown>;
    const isValid =
      isVersion(version) &&
      Number.isInteger(count) &&
      Number(count) >= 1 &&
      Number(count) <= kind.maxChunks &&
      typeof hash === "string" &&
      HASH.test(hash);
    if (!isValid) throw new Error("Invalid manifest");
    return { version, count: Number(count), hash };
  }

  async function erase(root: string, slot: number, entry: EntryManifest): Promise<void> {
    // The keys come from the manifest passed in, not from the stored one, so recovery can repeat a
    // half-finished erase from the staging record even after the slot's own manifest is gone.
    await Promise.all(chunkKeys(root, slot, entry).map(removeForSure));
    await removeForSure(slotKey(root, slot));
  }

  async function removeForSure(key: string): Promise<void> {
    await storage.remove(key);
    // A removal that resolves without effect must fail here; the staging record then stays, and
    // the next operation tries again.
    if ((await storage.get(key)) !== null) throw new Error("Not removed");
  }

  async function load(
    root: string,
    scope: AccountScope,
    slots: readonly number[],
  ): Promise<Stored<Entry>[]> {
    const loaded: Stored<Entry>[] = [];
    const taken = new Set<string>();
    for (const slot of slots) {
      const stored = await loadEntry(root, slot);
      const { entry } = stored;
      // The two labels let one set hold both sorts of key without a target that equals some
      // operation id counting as a repeat.
      const keys = [`target ${kind.targetOf(entry)}`, `operation ${kind.operationOf(entry)}`];
      if (kind.accountOf(entry) !== scope.scopeKey || keys.some((key) => taken.has(key))) {
        throw new Error("Foreign or repeated entry");
      }
      for (const key of keys) taken.add(key);
      loaded.push(stored);
    }
    return loaded;
  }

  async function loadEntry(root: string, slot: number): Promise<Stored<Entry>> {
    const written = await manifest(slotKey(root, slot));
    const chunks = await Promise.all(chunkKeys(root, slot, written).map((key) => storage.get(key)));
    if (chunks.some((chunk) => chunk === null || chunk.length > MAX_CHUNK_LENGTH)) {
      throw new Error("Invalid chunk");
    }
    const text = chunks.join("");
    // The digest covers the joined text, so a changed or swapped chunk is caught before anything
    // is parsed.
    if ((await sha256Hex(text)) !== written.hash) throw new Error("Altered entry");
    return { slot, entry: kind.parse(JSON.parse(text)), manifest: written };
  }

  /** The entry counts once the index names it; until then the staging record can roll it back. */
  async function write(root: string, slots: readonly number[], text: string): Promise<void> {
    const chunks = splitText(text);
    if (chunks.length > kind.maxChunks) throw new Error("Entry too large");
    const slot = firstFree(slots);
    // Being part of the chunk keys, a fresh version keeps this entry's chunks apart from those of
    // an earlier entry in the same slot.
    const version = device.randomUuid();
    if (!isVersion(version)) throw new Error("Invalid version");
    const entry: EntryManifest = { version, count: chunks.length, hash: await sha256Hex(text) };

    // With slots [0, 2] the new entry gets slot 1. If the program ends before the index is
    // written, recovery finds 1 unlisted and erases it; afterwards it finds [0, 2, 1] and only
    // drops the staging record.
    await storage.set(stagingKey(root), JSON.stringify({ slot, ...entry }));
    const keys = chunkKeys(root, slot, entry);
    for (const [i, chunk] of chunks.entries()) await storage.set(keys[i] as string, chunk);
    await storage.set(slotKey(root, slot), JSON.stringify(entry));
    await index.writeIndex(root, [...slots, slot]);
    // The next operation removes what stays here.
    await storage.remove(stagingKey(root)).catch(() => undefined);
  }

  return {
    read: (scope: AccountScope): Promise<Entry[]> =>
      run(async () => {
        const root = await rootOf(scope);
        const stored = await load(root, scope, await index.recoverIndex(root));
        return stored.map(({ entry }) => entry);
      }),

    save: (scope: AccountScope, candidate: Entry): Promise<void> =>
      run(async () => {
        const entry = kind.parse(candidate);
        if (kind.accountOf(entry) !== scope.scopeKey) throw new Error("Foreign entry");
        const root = await rootOf(scope);
        const slots = await index.recoverIndex(root);
        const stored = await load(root, scope, slots);
        const text = JSON.stringify(entry);
        const present = stored.find((other) => kind.targetOf(other.entry) === kind.targetOf(entry));
        // Saving an identical entry again succeeds without a write, so a caller may repeat a save.
        if (present && JSON.stringify(present.entry) === text) return;
        const repeats = stored.some(
          (other) => kind.operationOf(other.entry) === kind.operationOf(entry),
        );
        // A different entry for the same target is refused, not replaced: the outcome of the
        // earlier one is still unknown.
        if (present || repeats || slots.length >= kind.limit) throw new Error("No room");
        await write(root, slots, text);
      }),

    remove: (scope: AccountScope, clientOperationId: string): Promise<void> =>
      run(async () => {
        const root = await rootOf(scope);
        const slots = await index.recoverIndex(root);
        const stored = await load(root, scope, slots);
        const found = stored.find((other) => kind.operationOf(other.entry) === clientOperationId);
        if (found) await index.unlink(root, slots, found.slot, found.manifest);
      }),

    clear: (scope: AccountScope): Promise<void> =>
      run(async () => {
        // Entries aren't loaded here, so damaged chunks don't prevent a clear, though a bad
        // manifest does.
        await index.recoverIndex(await rootOf(scope), true);
      }),
  };
}

function isVersion(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f-]{36}$/.test(value);
}

function chunkKeys(root: string, slot: number, { version, count }: EntryManifest): string[] {
  return Array.from({ length: count }, (_, i) => `${slotKey(root, slot)}.${version}.${i}`);
}

/**
 * Gives the lowest gap: [0, 1, 3] yields 2. As save admits fewer slots than the limit, the result
 * stays below the limit too.
 */
function firstFree(slots: readonly number[]): number {
  let slot = 0;
  while (slots.includes(slot)) slot += 1;
  return slot;
}

/** Chunks that never cut a character in two. */
function splitText(text: string): string[] {
  const chunks: string[] = [];
  let chunk = "";
  // Iterates by code point, so a surrogate pair arrives as one character of length 2. At 499 it
  // would make 501, so the chunk closes at 499 and the pair opens the next. An empty text still
  // gives one empty chunk, which fits the minimum count of 1.
  for (const character of text) {
    if (chunk.length + character.length > MAX_CHUNK_LENGTH) {
      chunks.push(chunk);
      chunk = "";
    }
    chunk += character;
  }
  chunks.push(chunk);
  return chunks;
}
