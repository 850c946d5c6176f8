import type { ApiClient } from "../../../core/api/contract";
import type { MediaCacheDoor } from "../../../platform/mediaCacheDoor";
import type { MediaCacheScope } from "./MediaCacheScope";
import type { PreviewDescriptor } from "./previewFile";
import type { PrivateDownload } from "./privateDownloads";

export interface PreviewFilesDevice {
  readonly cache: MediaCacheDoor;
  readonly download: PrivateDownload;
  readonly sha256Hex: (text: string) => Promise<string>;
}

export type PreviewAccess = Pick<ApiClient, "getPrivateImageAccess" | "getPrivateAttachmentAccess">;

interface Entry {
  readonly name: string;
  readonly size: number;
  /** Of its preview's key. */
  readonly hash: string;
  /** Both are there once it was used since the app started. */
  key?: string;
  uri?: string;
}

/** One load for all who wait for the same preview. It ends when the last of them leaves. */
interface SharedLoad {
  readonly task: Promise<string>;
  readonly abort: AbortController;
  users: number;
}

const MOST_BYTES = 64 * 1024 * 1024;
const MOST_FILES = 256;
/** Store time, hash of the key, size. */
const FILE_NAME = /^\d+-([0-9a-f]{64})-(\d+)\.(?:webp|gif)$/;

const cancelled = () => new Error("Preview cancelled");

/** The pictures of one account's chats on this device. What was not used for the longest time goes first. */
export class PreviewFiles {
  readonly #scope: MediaCacheScope;
  readonly #device: PreviewFilesDevice;
  /** By hash, from the least to the most recently used. */
  readonly #entries = new Map<string, Entry>();
  readonly #known = new Map<string, Entry>();
  readonly #running = new Map<string, SharedLoad>();
  #bytes = 0;
  #folder: Promise<string> | undefined;
  #isClosed = false;

  constructor(scope: MediaCacheScope, device: PreviewFilesDevice) {
    this.#scope = scope;
    this.#device = device;
  }

  /** The address of a preview that was used since the app started. */
  peek(key: string): string | undefined {
    return this.#known.get(key)?.uri;
  }

  /** Notes that a file is being shown. */
  touch(key: string, uri: string): void {
    const entry = this.#known.get(key);
    if (entry?.uri === uri) this.#renew(entry);
  }

  /** Deletes a file that can't be shown. */
  async forget(key: string, uri: string): Promise<void> {
    const entry = this.#known.get(key);
    if (entry?.uri === uri) await this.#remove(entry);
  }

  /** The address of a preview's file when the device has one. Asks no server. */
  async find({ key }: PreviewDescriptor): Promise<string | undefined> {
    if (this.#isClosed) return undefined;
    const { entry, uri } = await this.#look(key);
    return entry && uri !== undefined ? this.#keep(key, entry, uri) : undefined;
  }

  /** The address of a preview's file, which is fetched when it is not there. */
  async load(preview: PreviewDescriptor, api: PreviewAccess, signal: AbortSignal): Promise<string> {
    if (this.#isClosed || signal.aborted) throw cancelled();
    const known = this.peek(preview.key);
    if (known !== undefined) return known;

    const load = this.#join(preview, api);
    let isWaiting = true;
    const leave = () => {
      if (!isWaiting) return;
      isWaiting = false;
      load.users -= 1;
      if (load.users === 0) load.abort.abort();
    };
    signal.addEventListener("abort", leave);
    try {
      return await load.task;
    } finally {
      signal.removeEventListener("abort", leave);
      leave();
      if (this.#running.get(preview.key) === load) this.#running.delete(preview.key);
    }
  }

  /** Ends every load. The files stay. */
  async close(): Promise<void> {
    this.#isClosed = true;
    const loads = [...this.#running.values()];
    for (const { abort } of loads) abort.abort();
    await Promise.allSettled(loads.map(({ task }) => task));
    this.#known.clear();
    this.#entries.clear();
    this.#bytes = 0;
  }

  #join(preview: PreviewDescriptor, api: PreviewAccess): SharedLoad {
    const running = this.#running.get(preview.key);
    if (running && !running.abort.signal.aborted) {
      running.users += 1;
      return running;
    }
    const abort = new AbortController();
    // Two loads never write the same file at a time.
    const before = running?.task.catch(() => undefined) ?? Promise.resolve();
    const task = before.then(() => this.#readOrFetch(preview, api, abort.signal));
    const load = { task, abort, users: 1 };
    this.#running.set(preview.key, load);
    return load;
  }

  async #readOrFetch(
    preview: PreviewDescriptor,
    api: PreviewAccess,
    signal: AbortSignal,
  ): Promise<string> {
    const { folder, hash, ...found } = await this.#look(preview.key);
    if (signal.aborted) throw cancelled();
    let { entry, uri } = found;
    if (!entry || uri === undefined) {
      ({ entry, uri } = await this.#fetch(preview, api, signal, folder, hash));
    }
    this.#keep(preview.key, entry, uri);
    await this.#trim(folder);
    return uri;
  }

  /** Where the file of a preview lies, or has to. */
  async #look(key: string) {
    this.#folder ??= this.#open().catch((error: unknown) => {
      // The next load tries again.
      this.#folder = undefined;
      throw error;
    });
    const [folder, hash] = await Promise.all([this.#folder, this.#device.sha256Hex(key)]);
    const entry = this.#entries.get(hash);
    const uri = entry && (await this.#device.cache.addressOf(folder + entry.name));
    if (entry && uri === undefined) await this.#remove(entry);
    return { folder, hash, entry, uri };
  }

  #keep(key: string, entry: Entry, uri: string): string {
    entry.key = key;
    entry.uri = uri;
    this.#known.set(key, entry);
    this.#renew(entry);
    return uri;
  }

  async #fetch(
    { id, variant, size }: PreviewDescriptor,
    api: PreviewAccess,
    signal: AbortSignal,
    folder: string,
    hash: string,
  ): Promise<{ entry: Entry; uri: string }> {
    const { url } =
      variant === "thumbnail" || variant === "full"
        ? await api.getPrivateImageAccess(id, variant, signal)
        : await api.getPrivateAttachmentAccess(id, variant, signal);
    const extension = variant === "original" ? "gif" : "webp";
    const { cache, download } = this.#device;
    const file = await download(url, `preview.${extension}`, size, signal, this.#scope);
    const name = `${Date.now()}-${hash}-${size}.${extension}`;
    try {
      if (signal.aborted) throw cancelled();
      const uri = await cache.adopt(file.uri, folder + name);
      const entry = { name, size, hash };
      this.#entries.set(hash, entry);
      this.#bytes += size;
      return { entry, uri };
    } catch (error) {
      // What is left of it lies in the cache directory, which the system clears.
      await file.cleanup().catch(() => undefined);
      throw error;
    }
  }

  /** Finds the files of earlier runs. */
  async #open(): Promise<string> {
    const folder = await previewFolder(this.#scope, this.#device.cache);
    const names = [...(await this.#device.cache.list(folder))].sort();
    for (const name of names) {
      const [, hash = "", digits] = FILE_NAME.exec(name) ?? [];
      if (!hash) continue;
      const size = Number(digits);
      this.#bytes += size - (this.#entries.get(hash)?.size ?? 0);
      this.#entries.delete(hash);
      this.#entries.set(hash, { name, size, hash });
    }
    await this.#trim(folder);
    return folder;
  }

  #renew(entry: Entry): void {
    if (this.#entries.get(entry.hash) !== entry) return;
    this.#entries.delete(entry.hash);
    this.#entries.set(entry.hash, entry);
  }

  async #trim(folder: string): Promise<void> {
    const removals: Promise<void>[] = [];
    for (const entry of this.#entries.values()) {
      if (this.#bytes <= MOST_BYTES && this.#entries.size <= MOST_FILES) break;
      removals.push(this.#remove(entry, folder));
    }
    await Promise.all(removals);
  }

  async #remove(entry: Entry, opened?: string): Promise<void> {
    if (this.#entries.get(entry.hash) !== entry) return;
    this.#entries.delete(entry.hash);
    if (entry.key !== undefined) this.#known.delete(entry.key);
    this.#bytes -= entry.size;
    const folder = opened ?? (await this.#folder);
    await this.#device.cache.remove(folder + entry.name);
  }
}

const ALL_PREVIEWS = "chat-previews-v1/";

/** Where an account's previews lie, below the cache directory. */
export async function previewFolder(
  scope: MediaCacheScope,
  { available }: MediaCacheDoor,
): Promise<string> {
  if (!available) throw new Error("Preview cache unavailable");
  return `${ALL_PREVIEWS}${await scope.hash()}/`;
}

/** Those of all accounts that have any. */
export async function previewFolders({ list }: MediaCacheDoor): Promise<ReadonlySet<string>> {
  // A browser's files have paths, and no folders around them.
  const names = (await list(ALL_PREVIEWS)).map((path) => path.split("/")[0]);
  return new Set(names.map((name) => `${ALL_PREVIEWS}${name}/`));
}
