import { closeSync, existsSync, openSync, readSync } from "node:fs";
import Sqlite from "libsql";
import { VERSIONS } from "./versions";

export type Value = string | number | null;
export interface Statement {
  run(values: readonly Value[]): { lastInsertRowid: number | bigint };
  get(values: readonly Value[]): unknown;
  all(values: readonly Value[]): unknown[];
}

/**
 * One SQLite file. A change is kept or taken back as a whole, here and in memory. What was kept is on the
 * disk once it is saved, and many changes are saved as quickly as one.
 */
export class Database {
  readonly #sql: Sqlite.Database;
  readonly #onChange: () => void;
  readonly #statements = new Map<string, Statement>();
  readonly #log: WriteAheadLog | undefined;
  /** Of the log whose beginning was noted last. */
  #logSalt: string | undefined;
  #savedOrder = 0;
  #order: number;
  #isUnsaved = false;
  #undo: (() => void)[] = [];
  /** Where the undoing of the change in hand begins. */
  #changeStart: number | undefined;

  /**
   * `onChange` is called when a change begins. A file that is still being made is quicker to write, and lost if
   * that breaks off.
   */
  constructor(path: string, onChange: () => void, isMade = true) {
    // The files that come to lie beside it get the same rights. Only a new one may be opened past SQLite: closing it
    // takes SQLite's locks away, and another program that looks into the data would remove what lies beside it.
    if (path !== ":memory:" && !existsSync(path)) closeSync(openSync(path, "a", 0o600));
    this.#sql = new Sqlite(path);
    this.#onChange = onChange;
    this.#sql.exec(`
      PRAGMA journal_mode = ${isMade ? "WAL" : "OFF"};
      PRAGMA synchronous = ${isMade ? "NORMAL" : "OFF"};
      PRAGMA busy_timeout = 250;
      PRAGMA temp_store = MEMORY;
      PRAGMA cache_size = -32000;
      -- Pages that change often go into the main file once for many changes.
      PRAGMA wal_autocheckpoint = 8000;
    `);
    const known = this.prepare("PRAGMA user_version").get([]) as { user_version: number };
    // The first reading makes it, and the steps to this version may be its first changes.
    if (path !== ":memory:" && isMade) this.#log = new WriteAheadLog(path);
    this.#logSalt = this.#log?.salt;
    this.#upgradeFrom(known.user_version);
    this.#order = this.#storedOrder;
    this.#savedOrder = this.#order;
  }

  /** The position of the last change. Devices hold positions, so they never go back. */
  get order(): number {
    return this.#order;
  }

  get isUnsaved(): boolean {
    return this.#isUnsaved;
  }

  /** For views, and for what a data file needs while it is made. Tables come by a step of `VERSIONS`. */
  execute(sql: string): void {
    this.#sql.exec(sql);
  }

  prepare(sql: string): Statement {
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#sql.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }

  /** `undo` takes back what the same change does in memory. Returns the number of a row that is new. */
  write(statement: Statement, values: readonly Value[], undo?: () => void): number {
    this.#begin();
    if (undo) this.#undo.push(undo);
    try {
      return Number(statement.run(values).lastInsertRowid);
    } catch (error) {
      throw asFailure(error);
    }
  }

  /** Ends one change; what fails from now on leaves it alone. */
  keep(): void {
    if (this.#changeStart === undefined) return;
    if (!this.#isWhole) {
      this.takeBack();
      return;
    }
    this.#sql.exec("RELEASE change");
    this.#changeStart = undefined;
    this.#order += 1;
  }

  /** Undoes the change in hand. */
  takeBack(): void {
    if (this.#changeStart === undefined) return;
    if (this.#isWhole) this.#sql.exec("ROLLBACK TO change; RELEASE change");
    this.#undoFrom(this.#isWhole ? this.#changeStart : 0);
  }

  /** Fails as a whole: what could not be saved is taken back. */
  save(): void {
    if (!this.#isUnsaved) return;
    try {
      this.#assertWhole();
      this.keep();
      this.prepare("UPDATE position SET last = ?").run([this.#order]);
      this.#sql.exec("COMMIT");
      this.#noteWhole();
      this.#savedOrder = this.#order;
      this.#undo = [];
    } catch (error) {
      if (this.#isWhole) this.#sql.exec("ROLLBACK");
      this.#undoFrom(0);
      this.#order = this.#savedOrder;
      throw asFailure(error);
    } finally {
      this.#isUnsaved = false;
    }
  }

  /** For changes that were made elsewhere, at positions of their own. */
  goOnFrom(order: number): void {
    this.#order = order;
  }

  /** Leaves out positions, for good. */
  skip(count: number): void {
    const order = this.#order + count;
    this.prepare("UPDATE position SET last = ?").run([order]);
    this.#noteWhole();
    this.#order = order;
    this.#savedOrder = order;
  }

  close(): void {
    try {
      // The one file holds everything then, and can be copied alone.
      this.#sql.exec("PRAGMA wal_checkpoint(TRUNCATE)");
    } catch (error) {
      // The write-ahead log keeps the rest.
      console.error("Not everything is in the data file yet:", error);
    }
    this.#log?.close();
    this.#sql.close();
  }

  /**
   * Brings a file of an earlier version to this one, each step as a whole. It takes a position like any change, so
   * that a copy from before is known from what comes after.
   */
  #upgradeFrom(known: number): void {
    for (let version = known; version < VERSIONS.length; version += 1) {
      try {
        this.#sql.exec(`
          BEGIN IMMEDIATE;
          ${VERSIONS[version]};
          UPDATE position SET last = last + 1;
          PRAGMA user_version = ${version + 1};
          COMMIT
        `);
      } catch (error) {
        if (this.#isWhole) this.#sql.exec("ROLLBACK");
        throw asFailure(error);
      }
      this.#savedOrder = this.#storedOrder - 1;
      this.#noteWhole();
    }
  }

  get #storedOrder(): number {
    return (this.prepare("SELECT last FROM position").get([]) as { last: number }).last;
  }

  /**
   * Once the main file has everything, the write-ahead log begins anew. From which position that was tells at the
   * next start whether the two belong together.
   */
  #noteWhole(): void {
    const salt = this.#log?.salt;
    if (salt === this.#logSalt) return;
    this.#logSalt = salt;
    try {
      this.prepare("UPDATE whole SET last = ?").run([this.#savedOrder]);
    } catch {
      // An earlier position is true as well, and only tells less.
    }
  }

  #begin(): void {
    if (!this.#isUnsaved) {
      this.#sql.exec("BEGIN IMMEDIATE");
      this.#isUnsaved = true;
    }
    this.#assertWhole();
    if (this.#changeStart !== undefined) return;
    this.#sql.exec("SAVEPOINT change");
    this.#changeStart = this.#undo.length;
    this.#onChange();
  }

  /** A full disk may end the transaction in the middle: nothing of it can be saved then. */
  get #isWhole(): boolean {
    return this.#sql.inTransaction;
  }

  #assertWhole(): void {
    if (!this.#isWhole) throw new Error("An earlier change could not be saved");
  }

  #undoFrom(start: number): void {
    for (const undo of this.#undo.splice(start).reverse()) undo();
    this.#changeStart = undefined;
  }
}

/** A full disk is called the same as for any other file. */
function asFailure(error: unknown): unknown {
  const isFull = (error as { code?: string }).code === "SQLITE_FULL";
  return isFull ? Object.assign(new Error("no space left on device"), { code: "ENOSPC" }) : error;
}

/** SQLite gives each beginning of the file another salt. */
const SALT_AT = 16;
const SALT_BYTES = 8;

/**
 * What was saved last lies in SQLite's write-ahead log, a file of its own beside the main one, until that has it
 * all: then SQLite begins the log anew, with the next change.
 */
class WriteAheadLog {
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
