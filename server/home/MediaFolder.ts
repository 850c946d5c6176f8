import { randomUUID } from "node:crypto";
import { existsSync, mkdtempSync, openAsBlob, readdirSync, rmSync } from "node:fs";
import { mkdir, readdir, readFile, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

const UNFINISHED = ".part";

/**
 * Pictures and files, under names that the server makes itself. Each is received and made in a folder of its own
 * and gets its name once it is whole.
 */
export class MediaFolder {
  readonly #dataDir: string | undefined;
  #temporary: string | undefined;

  /** Without a data folder it lasts until `close`. */
  constructor(dataDir?: string) {
    this.#dataDir = dataDir;
  }

  get #folder(): string {
    if (this.#dataDir) return join(this.#dataDir, "media");
    this.#temporary ??= mkdtempSync(join(tmpdir(), "pelio-media-"));
    return this.#temporary;
  }

  /** Gives a folder to work in, which is gone afterwards with all that was not kept. */
  async work<Result>(task: (folder: string) => Promise<Result>): Promise<Result> {
    const folder = join(this.#folder, randomUUID() + UNFINISHED);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    try {
      return await task(folder);
    } finally {
      // What stays behind goes at the next start.
      await rm(folder, { recursive: true, force: true }).catch(console.error);
    }
  }

  /** Takes a whole file over. */
  keep(path: string, name: string): Promise<void> {
    return rename(path, this.pathOf(name));
  }

  read(name: string): Promise<Uint8Array | undefined> {
    return ifThere(readFile(this.pathOf(name)));
  }

  /** For large ones: read piece by piece, when its bytes are wanted. */
  async open(name: string): Promise<Blob | undefined> {
    const path = this.pathOf(name);
    return existsSync(path) ? openAsBlob(path) : undefined;
  }

  pathOf(name: string): string {
    return join(this.#folder, name);
  }

  async remove(name: string): Promise<void> {
    await rm(this.pathOf(name), { force: true });
  }

  removeNow(name: string): void {
    rmSync(this.pathOf(name), { force: true });
  }

  async names(): Promise<string[]> {
    const isUnused = !this.#dataDir && !this.#temporary;
    const names = isUnused ? [] : ((await ifThere(readdir(this.#folder))) ?? []);
    return names.filter((name) => !name.endsWith(UNFINISHED));
  }

  /** What a sudden stop has left behind. To be called before anybody works here. */
  removeUnfinished(): void {
    if (!this.#dataDir || !existsSync(this.#folder)) return;
    for (const name of readdirSync(this.#folder)) {
      if (name.endsWith(UNFINISHED)) rmSync(this.pathOf(name), { recursive: true, force: true });
    }
  }

  close(): void {
    if (this.#temporary) rmSync(this.#temporary, { recursive: true, force: true });
  }
}

async function ifThere<Value>(reading: Promise<Value>): Promise<Value | undefined> {
  try {
    return await reading;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}
