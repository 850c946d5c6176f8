import { closeSync, openSync, readSync } from "node:fs";

/** SQLite marks each beginning of the file with another number. */
const MARK_AT = 16;
const MARK_BYTES = 8;

/**
 * What was saved last lies in a file of its own beside the main one, until that has it all: then SQLite
 * begins it anew, with the next change.
 */
export class FileBeside {
  readonly #file: number;
  readonly #mark = Buffer.alloc(MARK_BYTES);
  #known = "";

  constructor(path: string) {
    this.#file = openSync(`${path}-wal`, "r");
    this.hasBegunAnew();
  }

  /** Whether that has happened since it was last asked. */
  hasBegunAnew(): boolean {
    const size = readSync(this.#file, this.#mark, 0, MARK_BYTES, MARK_AT);
    const mark = this.#mark.toString("latin1", 0, size);
    const isOther = mark !== this.#known;
    this.#known = mark;
    return isOther;
  }

  close(): void {
    closeSync(this.#file);
  }
}
