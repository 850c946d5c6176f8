/** What this app keeps in a browser, for the doors that have no other place there. */

const TABLES = ["files", "secrets", "keys"] as const;
type TableName = (typeof TABLES)[number];

// Opened while the first screen is still being drawn.
let opened: Promise<IDBDatabase> | undefined = open();
opened.catch(() => undefined);

export async function readEntry(table: TableName, key: string): Promise<unknown> {
  return settled((await entries(table, "readonly")).get(key));
}

/** The keys that begin with the text, in their order. */
export async function keysFrom(table: TableName, start: string): Promise<string[]> {
  const range = IDBKeyRange.bound(start, `${start}\uffff`);
  return (await settled((await entries(table, "readonly")).getAllKeys(range))) as string[];
}

export async function writeEntry(table: TableName, key: string, value: unknown): Promise<void> {
  const store = await entries(table, "readwrite");
  store.put(value, key);
  await committed(store.transaction);
}

/** Keeps the value that is there already, and gives the one that is there afterwards. */
export async function addEntry(table: TableName, key: string, value: unknown): Promise<unknown> {
  const store = await entries(table, "readwrite");
  const present = await settled(store.get(key));
  if (present === undefined) store.put(value, key);
  await committed(store.transaction);
  return present ?? value;
}

export async function moveEntry(table: TableName, from: string, to: string): Promise<void> {
  const store = await entries(table, "readwrite");
  const value = await settled(store.get(from));
  if (value === undefined) throw new Error(`Nothing to move at ${from}`);
  store.put(value, to);
  store.delete(from);
  await committed(store.transaction);
}

export async function removeEntry(table: TableName, key: string): Promise<void> {
  const store = await entries(table, "readwrite");
  store.delete(key);
  await committed(store.transaction);
}

async function entries(table: TableName, mode: IDBTransactionMode): Promise<IDBObjectStore> {
  opened ??= open();
  // The browser may close the database, or refuse it once: the next call tries again.
  const database = await opened.catch((failure: unknown) => {
    opened = undefined;
    throw failure;
  });
  return database.transaction(table, mode).objectStore(table);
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

/** A successful request is not stored yet: the disk may still refuse the transaction. */
function committed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onerror = () => reject(transaction.error);
    transaction.onabort = () => reject(transaction.error);
  });
}
