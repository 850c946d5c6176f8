import { randomUUID } from "node:crypto";
import { existsSync, openAsBlob } from "node:fs";
import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

/** Pictures and files, under names that the server makes itself. */
export interface Blobs {
  write(name: string, bytes: Uint8Array): Promise<void>;
  read(name: string): Promise<Uint8Array | undefined>;
  /** For large ones: read piece by piece, when its bytes are wanted. */
  open(name: string): Promise<Blob | undefined>;
  remove(name: string): Promise<void>;
  names(): Promise<string[]>;
}

export function openBlobs(dataDir: string | undefined): Blobs {
  return dataDir ? fileBlobs(join(dataDir, "media")) : memoryBlobs();
}

function fileBlobs(folder: string): Blobs {
  return {
    async write(name, bytes) {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      // Under its own name only once it is whole; the same one may be written twice at a time.
      const part = join(folder, `${name}.${randomUUID()}.part`);
      try {
        await writeFile(part, bytes, { mode: 0o600 });
        await rename(part, join(folder, name));
      } catch (error) {
        await rm(part, { force: true });
        throw error;
      }
    },
    read: (name) => ifThere(readFile(join(folder, name))),
    async open(name) {
      const path = join(folder, name);
      return existsSync(path) ? openAsBlob(path) : undefined;
    },
    remove: (name) => rm(join(folder, name), { force: true }),
    names: async () => (await ifThere(readdir(folder))) ?? [],
  };
}

async function ifThere<Value>(reading: Promise<Value>): Promise<Value | undefined> {
  try {
    return await reading;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}

function memoryBlobs(): Blobs {
  const blobs = new Map<string, Uint8Array>();
  return {
    async write(name, bytes) {
      blobs.set(name, bytes);
    },
    read: async (name) => blobs.get(name),
    async open(name) {
      const bytes = blobs.get(name);
      return bytes && new Blob([bytes as BlobPart]);
    },
    async remove(name) {
      blobs.delete(name);
    },
    names: async () => [...blobs.keys()],
  };
}
