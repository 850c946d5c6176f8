import { closeSync, openSync, readSync } from "node:fs";

/** SQLite gives each beginning of the file another salt. */
const SALT_AT = 16;
const SALT_BYTES = 8;

/**
 * What was saved last lies in SQLite's write-ahead log, a file of its own beside the main one, until that has it
 * all: then SQLite begins the log anew, with the next change.
 */
export class WriteAheadLog {
  readonly #file: number;

  constructor(path: string) {
    this.#file = openSync(`${path}-wal`, "r");
  }

  /** Another one whenever the log has begun anew. */
  get salt(): string {
    const bytes = Buffer.alloc(SALT_BYTES);
    const size = readSync(this.#file, bytes, 0, SALT_BYTES, SALT_AT);
    return bytes.toString("latin1", 0, size);
  }

  close(): void {
    closeSync(this.#file);
  }
}
