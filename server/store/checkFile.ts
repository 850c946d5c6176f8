import { closeSync, existsSync, openSync, readSync, statSync } from "node:fs";
import { pathToFileURL } from "node:url";
import Sqlite from "libsql";
import { tellOfDamage } from "../failureLog";
import { StartError } from "../failures";
import { damaged } from "./damage";
import { VERSIONS } from "./versions";

/**
 * Refuses a data file that this server can't go on with, and returns whether it holds anything. It is only read,
 * through connections that can't write: any other one copies what lies in the write-ahead log into the main file as it
 * closes, be it right or wrong.
 */
export function checkFile(path: string): boolean {
  // Only a sudden stop leaves something there, and the keeper may have put back a copy of the main file alone.
  const isAlone = !hasContent(`${path}-wal`);
  if (!isAlone && isFreshCopy(path)) throw notTogether(path);
  if (isAlone && hasContent(`${path}-journal`)) undoBegun(path);
  const file = open(path, "mode=ro");
  try {
    const version = first<{ user_version: number }>(file, "PRAGMA user_version")?.user_version ?? 0;
    if (version > VERSIONS.length) throw tooNew(path);
    if (!isAlone) {
      const relation = relationToLog(path, file);
      if (relation === "apart") throw notTogether(path);
      // The second one also finds rows and indexes that come from different files, and takes longer.
      const isWhole = hasPassed(file, relation === "together" ? "quick_check" : "integrity_check");
      if (!isWhole && relation === "unknown") throw damaged(path);
      // Old damage: it served before the stop, and where there is no copy it has to go on.
      if (!isWhole) tellOfDamage();
    }
    return first(file, "SELECT 1 FROM sqlite_master LIMIT 1") !== undefined;
  } finally {
    file.close();
  }
}

export function hasContent(path: string): boolean {
  return existsSync(path) && statSync(path).size > 0;
}

/**
 * The first start with an empty file, or with a copy, has SQLite begin a write-ahead log. A sudden stop in the middle of
 * that is undone by the next connection that can write; the others only say that they can't.
 */
function undoBegun(path: string): void {
  const file = new Sqlite(path);
  first(file, "SELECT 1 FROM sqlite_master LIMIT 1");
  file.close();
}

/**
 * SQLite takes whatever fits by its form, and some rows would be old and some new. Where the positions can't tell,
 * it is left to the look at the whole file.
 */
function relationToLog(path: string, file: Sqlite.Database): "together" | "apart" | "unknown" {
  const main = open(path, "immutable=1");
  const reached = lastIn(main, "position");
  main.close();
  const last = lastIn(file, "position");
  if (reached === undefined || last === undefined) return "unknown";
  // Nothing yet, where an earlier version began the log.
  const begun = lastIn(file, "whole") ?? 0;
  if (reached < begun || reached > last) return "apart";
  return begun > 0 ? "together" : "unknown";
}

/** A copy that SQLite made says that it never had a write-ahead log. */
function isFreshCopy(path: string): boolean {
  const header = Buffer.alloc(20);
  const file = openSync(path, "r");
  readSync(file, header);
  closeSync(file);
  return header[18] === 1;
}

function hasPassed(file: Sqlite.Database, check: "quick_check" | "integrity_check"): boolean {
  return first<Record<string, string>>(file, `PRAGMA ${check}(1)`)?.[check] === "ok";
}

function lastIn(file: Sqlite.Database, table: "position" | "whole"): number | undefined {
  try {
    return first<{ last: number }>(file, `SELECT last FROM ${table}`)?.last;
  } catch {
    // An earlier version, or a stop at the first start, or while SQLite brought the main file up to date.
    return undefined;
  }
}

/** Read to its end: what is half read keeps the file locked. */
function first<Row>(file: Sqlite.Database, sql: string): Row | undefined {
  return file.prepare(sql).all([])[0] as Row | undefined;
}

/** The second way leaves out the write-ahead log. */
function open(path: string, how: "mode=ro" | "immutable=1"): Sqlite.Database {
  return new Sqlite(`${pathToFileURL(path).href}?${how}`);
}

function notTogether(path: string): StartError {
  return new StartError(
    `${path} and the file beside it that ends in -wal do not belong together, so the server can't start. ` +
      "Nothing in them was changed. If you have put back a copy, remove the files that end in -wal and -shm: " +
      "what came after the copy is lost then.",
  );
}

function tooNew(path: string): StartError {
  return new StartError(
    `${path} was written by a newer version of this server, so this one can't start with it. ` +
      "Nothing in it was changed. Start the newer version, or put back a copy from before.",
  );
}
