import { accessSync, closeSync, constants, existsSync, mkdirSync, openSync } from "node:fs";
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
  if (existsSync(path)) accessSync(path, constants.R_OK | constants.W_OK);
  else closeSync(openSync(path, "a", 0o600));
  const lock = new Sqlite(path);
  try {
    lock.exec("PRAGMA journal_mode = OFF; BEGIN EXCLUSIVE");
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
