import type { Page } from "playwright-core";

/** Everything that the page's origin keeps in the browser, as one text. */
export async function storedTexts(page: Page): Promise<string> {
  const { cookies, origins } = await page.context().storageState();
  const databases = await page.evaluate(async () => {
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    // Bytes are read as characters: a text that was merely packed would be found.
    const readable = (_: string, value: unknown) => {
      if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
        return new TextDecoder("latin1").decode(value);
      }
      return value;
    };
    const found: unknown[] = [Object.entries(sessionStorage)];
    for (const { name = "" } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name));
      for (const table of database.objectStoreNames) {
        const store = database.transaction(table).objectStore(table);
        const [keys, values] = [store.getAllKeys(), store.getAll()];
        found.push(name, table, await settled(keys), await settled(values));
      }
      database.close();
    }
    return JSON.stringify(found, readable);
  });
  return JSON.stringify([cookies, origins]) + databases;
}
