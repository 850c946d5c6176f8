import { keysFrom, readEntry, removeEntry, writeEntry } from "./browserStorage";
import type { MediaCacheDoor } from "./mediaCacheDoor";

const CACHE = "file:///cache/";

/** The addresses that this page has made for stored files. Each holds on to its file until it is revoked. */
const addresses = new Map<string, string>();

function revoke(path: string): void {
  const address = addresses.get(path);
  if (address !== undefined) URL.revokeObjectURL(address);
  addresses.delete(path);
}

async function addressOf(path: string): Promise<string | undefined> {
  const known = addresses.get(path);
  if (known !== undefined) return known;
  const file = await readEntry("files", CACHE + path);
  if (!(file instanceof Blob)) return undefined;
  const address = addresses.get(path) ?? URL.createObjectURL(file);
  addresses.set(path, address);
  return address;
}

async function remove(path: string): Promise<void> {
  revoke(path);
  await removeEntry("files", CACHE + path);
}

async function list(folder: string): Promise<readonly string[]> {
  const start = CACHE + folder;
  return (await keysFrom("files", start)).map((key) => key.slice(start.length));
}

/** Files in the browser's database. */
export const mediaCache: MediaCacheDoor = {
  available: true,
  list,
  async adopt(uri, path) {
    const file = await (await fetch(uri)).blob();
    await writeEntry("files", CACHE + path, file);
    URL.revokeObjectURL(uri);
    // Read back, it lies on the disk and no longer in memory.
    const address = await addressOf(path);
    if (address === undefined) throw new Error(`${path} was not stored`);
    return address;
  },
  addressOf,
  remove,
  async clear(folder) {
    for (const name of await list(folder)) await remove(folder + name);
  },
  isFile: (uri) => uri.startsWith("blob:"),
};
