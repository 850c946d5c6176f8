/** Texts by key, as a device's secure storage keeps them. */
export interface JournalStorage {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
}

/** Where an entry's chunks lie, and what they must add up to. */
export interface EntryManifest {
  readonly version: string;
  readonly count: number;
  readonly hash: string;
}

export interface JournalIndexOptions {
  readonly storage: JournalStorage;
  /** Slots per account. */
  readonly limit: number;
  /** Reads and checks the manifest at a key. */
  readonly manifest: (key: string) => Promise<EntryManifest>;
  /** Deletes an entry's chunks and its manifest. */
  readonly erase: (root: string, slot: number, manifest: EntryManifest) => Promise<void>;
}

export const MAX_RECORD_LENGTH = 1024;
const CLEARING = "clear-account";

export const stagingKey = (root: string) => `${root}.staging`;
export const slotKey = (root: string, slot: number) => `${root}.${slot}`;

/**
 * Which slots of an account hold entries. What is about to be written or unlinked stands in a staging
 * record first, so that a program that ends at any step leaves the old entries or the new ones.
 */
export function createNativeJournalIndex({ storage, limit, manifest, erase }: JournalIndexOptions) {
  async function readIndex(root: string): Promise<{ slots: number[]; clearing: boolean }> {
    const text = await storage.get(root);
    if (text === null) return { slots: [], clearing: false };
    const entries = parseRecord(text);
    if (!Array.isArray(entries)) throw invalidIndex();
    const clearing = entries[0] === CLEARING;
    const slots: unknown[] = clearing ? entries.slice(1) : entries;
    if (!slots.every(isSlot) || new Set(slots).size !== slots.length) throw invalidIndex();
    return { slots, clearing };
  }

  const isSlot = (value: unknown): value is number =>
    Number.isInteger(value) && Number(value) >= 0 && Number(value) < limit;

  const writeIndex = (root: string, slots: readonly number[], clearing = false): Promise<void> =>
    storage.set(root, JSON.stringify(clearing ? [CLEARING, ...slots] : slots));

  /** Rolls a save back that did not reach the index, and completes an unlink that did. */
  async function recoverStaging(root: string, slots: readonly number[]): Promise<void> {
    const text = await storage.get(stagingKey(root));
    if (text === null) return;
    const staged = parseRecord(text) as { slot?: unknown } | null;
    if (!isSlot(staged?.slot)) throw invalidIndex();
    const written = await manifest(stagingKey(root));
    if (!slots.includes(staged.slot)) await erase(root, staged.slot, written);
    await storage.remove(stagingKey(root));
  }

  async function unlink(
    root: string,
    slots: readonly number[],
    slot: number,
    entry: EntryManifest,
    clearing = false,
  ): Promise<number[]> {
    const left = slots.filter((other) => other !== slot);
    await storage.set(stagingKey(root), JSON.stringify({ slot, ...entry }));
    await writeIndex(root, left, clearing);
    await erase(root, slot, entry);
    await storage.remove(stagingKey(root));
    return left;
  }

  /** Brings an interrupted write or clear to its end; gives the slots that hold entries. */
  async function recoverIndex(root: string, clear = false): Promise<number[]> {
    const index = await readIndex(root);
    const clearing = index.clearing || (clear && index.slots.length > 0);
    if (clearing && !index.clearing) await writeIndex(root, index.slots, true);
    await recoverStaging(root, index.slots);
    if (!clearing) return index.slots;

    // A bad manifest stops the clear before anything is gone.
    const entries: [slot: number, entry: EntryManifest][] = [];
    for (const slot of index.slots) entries.push([slot, await manifest(slotKey(root, slot))]);
    let { slots } = index;
    for (const [slot, entry] of entries) slots = await unlink(root, slots, slot, entry, true);
    await writeIndex(root, []);
    return [];
  }

  return { recoverIndex, writeIndex, unlink };
}

function parseRecord(text: string): unknown {
  if (text.length > MAX_RECORD_LENGTH) throw invalidIndex();
  return JSON.parse(text);
}

function invalidIndex(): Error {
  return new Error("Invalid private journal index");
}
