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
  readonly #salt = Buffer.alloc(SALT_BYTES);
  #known = "";

  constructor(path: string) {
    this.#file = openSync(`${path}-wal`, "r");
    this.hasBegunAnew();
  }

  /** Whether that has happened since it was last asked. */
  hasBegunAnew(): boolean {
    const size = readSync(this.#file, this.#salt, 0, SALT_BYTES, SALT_AT);
    const salt = this.#salt.toString("latin1", 0, size);
    const isOther = salt !== this.#known;
    this.#known = salt;
    return isOther;
  }

  close(): void {
    closeSync(this.#file);
  }
}
