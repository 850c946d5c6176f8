import { Subscribable } from "../lib/subscribable";
import type { StorageTrouble } from "./doors";

/**
 * What this app keeps in a browser, for the doors that have no other place there. What the browser does not store
 * stays in memory until the page is closed.
 */

const TABLES = ["files", "secrets", "keys"] as const;
type TableName = (typeof TABLES)[number];

/** Why some of it is in memory only. */
export const trouble = new Subscribable<StorageTrouble | undefined>(undefined);

/** Nothing is stored any more, so that nothing kept earlier is replaced by half of it. */
let isMemoryOnly = false;
/** Holds what could not be stored. An entry without a value stands for one that was removed. */
const memory = new Map<string, unknown>();
const placeOf = (table: TableName, key: string) => `${table}/${key}`;

// Opened while the first screen is still being drawn.
let opened: Promise<IDBDatabase> | undefined = openPatiently();
opened.catch(() => undefined);

export async function readEntry(table: TableName, key: string): Promise<unknown> {
  return valueIn(await usableTable(table, "readonly"), table, key);
}

/** The keys that begin with the text, in their order. */
export async function keysFrom(table: TableName, start: string): Promise<string[]> {
  const range = IDBKeyRange.bound(start, `${start}\uffff`);
  const store = await usableTable(table, "readonly");
  const keys = new Set(store && ((await settled(store.getAllKeys(range))) as string[]));
  for (const [place, value] of memory) {
    if (!place.startsWith(placeOf(table, start))) continue;
    const key = place.slice(placeOf(table, "").length);
    if (value === undefined) keys.delete(key);
    else keys.add(key);
  }
  return [...keys].sort();
}

export function writeEntry(table: TableName, key: string, value: unknown): Promise<void> {
  return change(table, () => ({ [key]: value }));
}

/** Keeps the value that is there already, and gives the one that is there afterwards. */
export async function addEntry(table: TableName, key: string, value: unknown): Promise<unknown> {
  let present: unknown;
  await change(table, async (read) => {
    present = await read(key);
    return present === undefined ? { [key]: value } : {};
  });
  return present ?? value;
}

export function moveEntry(table: TableName, from: string, to: string): Promise<void> {
  return change(table, async (read) => {
    const value = await read(from);
    if (value === undefined) throw new Error(`Nothing to move at ${from}`);
    return { [to]: value, [from]: undefined };
  });
}

export function removeEntry(table: TableName, key: string): Promise<void> {
  return change(table, () => ({ [key]: undefined }));
}

/** Entries to be written; those without a value are removed. */
type Changes = Readonly<Record<string, unknown>>;

/** One transaction: what `decide` has read is what it changes. */
async function change(
  table: TableName,
  decide: (read: (key: string) => Promise<unknown>) => Changes | Promise<Changes>,
): Promise<void> {
  const store = await usableTable(table, "readwrite");
  const changes = Object.entries(await decide((key) => valueIn(store, table, key)));
  for (const [key, value] of changes) {
    if (value === undefined) store?.delete(key);
    else store?.put(value, key);
  }
  const isStored = store !== undefined && (await committed(store.transaction));
  // What is sealed with a key that is lost with the page could never be opened again.
  if (!isStored && table === "keys") isMemoryOnly = true;
  for (const [key, value] of changes) {
    if (isStored) memory.delete(placeOf(table, key));
    else memory.set(placeOf(table, key), value);
  }
}

async function valueIn(
  store: IDBObjectStore | undefined,
  table: TableName,
  key: string,
): Promise<unknown> {
  const place = placeOf(table, key);
  return memory.has(place) || !store ? memory.get(place) : settled(store.get(key));
}

async function usableTable(
  table: TableName,
  mode: IDBTransactionMode,
): Promise<IDBObjectStore | undefined> {
  if (isMemoryOnly) return undefined;
  // The browser may close the database: the next call opens it again.
  opened ??= openPatiently();
  const database = await opened.catch((failure: unknown) => {
    isMemoryOnly = true;
    trouble.publish(isFull(failure) ? "full" : "blocked");
  });
  return database?.transaction(table, mode).objectStore(table);
}

/** A browser that is busy may refuse once. */
function openPatiently(): Promise<IDBDatabase> {
  return open().catch(open);
}

async function open(): Promise<IDBDatabase> {
  const request = indexedDB.open("pelio-chat", 1);
  request.onupgradeneeded = () => {
    for (const table of TABLES) request.result.createObjectStore(table);
  };
  const database = await settled(request);
  const forget = () => {
    opened = undefined;
  };
  database.onclose = forget;
  database.onversionchange = () => {
    database.close();
    forget();
  };
  return database;
}

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** A successful request is not stored yet: the disk may still refuse the transaction, for want of room. */
function committed(transaction: IDBTransaction): Promise<boolean> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve(true);
    transaction.onabort = () => {
      const { error } = transaction;
      if (!isFull(error)) return reject(error);
      trouble.publish("full");
      resolve(false);
    };
  });
}

function isFull(failure: unknown): boolean {
  return failure instanceof DOMException && failure.name === "QuotaExceededError";
}
