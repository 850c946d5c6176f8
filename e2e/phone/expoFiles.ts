import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import type { SharedObject } from "./expoFetch";

/** The newer half of Expo's file system. `outside` has the files of other apps by their address. */
export function expoFiles(
  SharedObject: SharedObject,
  folder: string,
  outside: ReadonlyMap<string, Buffer>,
) {
  class FileSystemPath extends SharedObject {
    readonly uri: string;
    constructor(uri: string) {
      super();
      this.uri = uri;
    }
    validatePath() {}
  }

  class FileSystemFile extends FileSystemPath {
    get content() {
      return outside.get(this.uri) ?? readFileSync(fileURLToPath(this.uri));
    }
    get size() {
      return statSync(fileURLToPath(this.uri), { throwIfNoEntry: false })?.size ?? null;
    }
    async bytes() {
      return new Uint8Array(this.content);
    }
    async copy(to: FileSystemFile) {
      to.write(this.content);
    }
    create() {
      this.write(new Uint8Array());
    }
    write(bytes: Uint8Array) {
      writeFileSync(fileURLToPath(this.uri), bytes);
    }
  }

  const cacheDirectory = `${pathToFileURL(join(folder, "cache"))}/`;
  return { cacheDirectory, FileSystemFile, FileSystemDirectory: FileSystemPath };
}
