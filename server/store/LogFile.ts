import {
  closeSync,
  existsSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeSync,
} from "node:fs";
import { dirname } from "node:path";

const CHUNK_BYTES = 4 * 1024 * 1024;

/** A file of lines that only grows. A line is whole or it is not there. */
export class LogFile {
  readonly #path: string;
  #file: number;
  #size = 0;
  #inode = 0;

  /** Opens the file and hands over every whole line; a torn last line is cut off. */
  constructor(path: string, onLine: (line: string) => void) {
    this.#path = path;
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    this.#file = openSync(path, existsSync(path) ? "r+" : "w+", 0o600);
    this.#size = readLines(this.#file, onLine);
    ftruncateSync(this.#file, this.#size);
    this.#inode = fstatSync(this.#file).ino;
  }

  /** The line outlives the process once this returns. */
  append(line: string): void {
    this.#assertAlone();
    const bytes = Buffer.from(`${line}\n`);
    try {
      writeAll(this.#file, bytes, this.#size);
    } catch (error) {
      ftruncateSync(this.#file, this.#size);
      throw error;
    }
    this.#size += bytes.length;
  }

  /** Puts other lines in the place of all; a crash leaves either the old file or the new one. */
  replace(lines: Iterable<string>): void {
    this.#assertAlone();
    const next = `${this.#path}.new`;
    const file = openSync(next, "w+", 0o600);
    let size: number;
    try {
      size = writeLines(file, lines);
      fsyncSync(file);
      renameSync(next, this.#path);
    } catch (error) {
      closeSync(file);
      rmSync(next, { force: true });
      throw error;
    }
    closeSync(this.#file);
    this.#file = file;
    this.#size = size;
    this.#inode = fstatSync(file).ino;
  }

  close(): void {
    closeSync(this.#file);
  }

  /** A second server on the same folder would write over this one's lines. */
  #assertAlone(): void {
    const { ino, size } = statSync(this.#path);
    if (size === this.#size && ino === this.#inode) return;
    throw new Error(`Another server writes to ${this.#path}. Give each one a DATA_DIR of its own.`);
  }
}

function writeAll(file: number, bytes: Buffer, position: number): void {
  let done = 0;
  while (done < bytes.length) {
    done += writeSync(file, bytes, done, bytes.length - done, position + done);
  }
}

/** Returns how many bytes were written. */
function writeLines(file: number, lines: Iterable<string>): number {
  let size = 0;
  let waiting: string[] = [];
  let length = 0;
  const write = () => {
    const bytes = Buffer.from(waiting.join(""));
    writeAll(file, bytes, size);
    size += bytes.length;
    waiting = [];
    length = 0;
  };
  for (const line of lines) {
    waiting.push(line, "\n");
    length += line.length;
    if (length > CHUNK_BYTES) write();
  }
  write();
  return size;
}

/** Returns how many bytes the whole lines take. */
function readLines(file: number, onLine: (line: string) => void): number {
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
  let rest: Buffer = Buffer.alloc(0);
  let position = 0;
  let whole = 0;
  for (;;) {
    const count = readSync(file, chunk, 0, chunk.length, position);
    if (count === 0) return whole;
    position += count;
    const bytes = Buffer.concat([rest, chunk.subarray(0, count)]);
    let start = 0;
    for (let end = bytes.indexOf(10); end >= 0; end = bytes.indexOf(10, start)) {
      onLine(bytes.toString("utf8", start, end));
      whole += end + 1 - start;
      start = end + 1;
    }
    rest = bytes.subarray(start);
  }
}
