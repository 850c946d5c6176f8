import {
  closeSync,
  existsSync,
  fstatSync,
  fsync,
  ftruncateSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeSync,
} from "node:fs";
import { setImmediate as turn } from "node:timers/promises";
import { promisify } from "node:util";
import { StartError } from "../failures";

const CHUNK_BYTES = 4 * 1024 * 1024;
/** Written in one go while others wait. */
const SLICE_LENGTH = 128 * 1024;

/** A file of lines that only grows. A line is whole or it is not there. */
export class LogFile {
  readonly #path: string;
  #file: number;
  #size = 0;
  #inode = 0;
  /** The file that is to take this one's place, while it is written. */
  #next: number | undefined;

  /** Opens the file and hands over every whole line; a torn last line is cut off. */
  constructor(path: string, onLine: (line: string) => void) {
    this.#path = path;
    rmSync(`${path}.new`, { force: true });
    this.#file = openSync(path, existsSync(path) ? "r+" : "w+", 0o600);
    this.#size = readLines(this.#file, path, onLine);
    ftruncateSync(this.#file, this.#size);
    this.#inode = fstatSync(this.#file).ino;
  }

  get size(): number {
    return this.#size;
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

  /**
   * Puts other lines in the place of all that are there now; what is appended meanwhile follows them.
   * Others are served while it works. A crash leaves either the old file or the new one.
   */
  async replace(lines: Iterable<string>): Promise<void> {
    let copied = this.#size;
    const next = openSync(`${this.#path}.new`, "w+", 0o600);
    this.#next = next;
    // Closed meanwhile: the file is gone then, and its number may belong to another one.
    const isOver = () => this.#next !== next;
    try {
      let size = 0;
      for (const part of slices(lines)) {
        writeAll(next, part, size);
        size += part.length;
        await turn();
        if (isOver()) return;
      }
      while (this.#size - copied > CHUNK_BYTES) {
        size += copy(this.#file, copied, CHUNK_BYTES, next, size);
        copied += CHUNK_BYTES;
        await turn();
        if (isOver()) return;
      }
      await promisify(fsync)(next);
      if (isOver()) return;
      this.#assertAlone();
      size += copy(this.#file, copied, this.#size - copied, next, size);
      renameSync(`${this.#path}.new`, this.#path);
      closeSync(this.#file);
      this.#file = next;
      this.#size = size;
      this.#inode = fstatSync(next).ino;
      this.#next = undefined;
    } catch (error) {
      if (isOver()) return;
      this.#dropNext();
      throw error;
    }
  }

  close(): void {
    this.#dropNext();
    closeSync(this.#file);
  }

  #dropNext(): void {
    if (this.#next === undefined) return;
    closeSync(this.#next);
    this.#next = undefined;
    rmSync(`${this.#path}.new`, { force: true });
  }

  /** Whatever else writes to the file would write over this server's lines. */
  #assertAlone(): void {
    const { ino, size } = statSync(this.#path);
    if (size === this.#size && ino === this.#inode) return;
    throw new Error(`Another program writes to ${this.#path}.`);
  }
}

function writeAll(file: number, bytes: Buffer, position: number): void {
  let done = 0;
  while (done < bytes.length) {
    done += writeSync(file, bytes, done, bytes.length - done, position + done);
  }
}

function copy(from: number, start: number, length: number, to: number, position: number): number {
  const bytes = Buffer.allocUnsafe(length);
  for (let done = 0; done < length; ) {
    done += readSync(from, bytes, done, length - done, start + done);
  }
  writeAll(to, bytes, position);
  return length;
}

function* slices(lines: Iterable<string>): Iterable<Buffer> {
  let text = "";
  for (const line of lines) {
    text += `${line}\n`;
    if (text.length < SLICE_LENGTH) continue;
    yield Buffer.from(text);
    text = "";
  }
  yield Buffer.from(text);
}

/** Returns how many bytes the whole lines take. */
function readLines(file: number, path: string, onLine: (line: string) => void): number {
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
  let rest: Buffer = Buffer.alloc(0);
  let position = 0;
  let whole = 0;
  let number = 0;
  for (;;) {
    const count = readSync(file, chunk, 0, chunk.length, position);
    if (count === 0) return whole;
    position += count;
    const bytes = Buffer.concat([rest, chunk.subarray(0, count)]);
    let start = 0;
    for (let end = bytes.indexOf(10); end >= 0; end = bytes.indexOf(10, start)) {
      number += 1;
      try {
        onLine(bytes.toString("utf8", start, end));
      } catch {
        // The cause would quote what people wrote.
        throw damaged(path, number);
      }
      whole += end + 1 - start;
      start = end + 1;
    }
    rest = bytes.subarray(start);
  }
}

function damaged(path: string, number: number): StartError {
  return new StartError(
    `Line ${number} of ${path} is damaged, so the server can't start. ` +
      "Put a copy of the file from before in its place, or delete this one line: " +
      "what it says is lost then, and everything else stays.",
  );
}
