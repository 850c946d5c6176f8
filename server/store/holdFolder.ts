import {
  accessSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
} from "node:fs";
import { join, resolve } from "node:path";
import Sqlite from "libsql";
import { StartError } from "../failures";

/**
 * Makes sure that one server alone works on a data folder, and returns how it lets go. Every system takes the lock
 * on a file from a process that ends, however it ends. Nothing is written, for which a full disk has no room.
 */
export function holdFolder(dataDir: string): () => void {
  const folder = resolve(dataDir);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, "server.lock");
  // SQLite says nothing where it can only read, and locks nothing.
  if (existsSync(path)) accessSync(path, constants.R_OK | constants.W_OK);
  else closeSync(openSync(path, "a", 0o600));
  const lock = new Sqlite(path);
  try {
    lock.exec("PRAGMA journal_mode = OFF; BEGIN EXCLUSIVE");
    assertNoEarlierServer(folder);
  } catch (error) {
    lock.close();
    if (!/^SQLITE_BUSY/.test((error as { code?: string }).code ?? "")) throw error;
    throw new StartError(
      `Another server serves the data in ${folder} already. ` +
        "Stop it first, or set DATA_DIR to a folder of its own for this one.",
    );
  }
  return () => lock.close();
}

/** Versions before this lock held a folder by an empty file, named after their process and when it began. */
function assertNoEarlierServer(folder: string): void {
  for (const name of readdirSync(folder)) {
    const [, pid, start] = /^server\.(\d+)\.(\d+)\.lock$/.exec(name) ?? [];
    if (!pid || !start) continue;
    const path = join(folder, name);
    if (isRunning(pid, start)) {
      throw new StartError(
        `An earlier version serves the data in ${folder} already, as process ${pid}. Stop it first. ` +
          `If that process is something else, delete ${path}.`,
      );
    }
    rmSync(path, { force: true });
  }
}

/** The number of a process that is gone is given away again, and only Linux told when one began: 0 stands for others. */
function isRunning(pid: string, start: string): boolean {
  try {
    if (start === "0") return process.kill(Number(pid), 0);
    const facts = readFileSync(`/proc/${pid}/stat`, "utf8");
    // The program's name, in parentheses, may hold anything.
    const [, state, ...rest] = facts.slice(facts.lastIndexOf(")")).split(" ");
    return state !== "Z" && rest[18] === start;
  } catch {
    return false;
  }
}
