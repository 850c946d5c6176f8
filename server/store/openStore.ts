import { accessSync, constants, existsSync } from "node:fs";
import { join } from "node:path";
import { StartError } from "../failures";
import { KEY_NAME } from "../secrets";
import { checkFile, hasContent } from "./checkFile";
import { Database } from "./Database";
import { damaged, isDamage } from "./damage";
import { holdFolder } from "./holdFolder";
import { Store } from "./Store";
import { takeOver } from "./takeOver";

const FILE_NAME = "accounts-and-messages.sqlite";
/** More changes than a family makes in months. */
const MOST_LOST = 1_000_000;

/**
 * What a data folder holds, for this process alone; without a folder it begins empty and forgets all.
 * `onChange` is called when a change begins.
 */
export function openStore(dataDir?: string, onChange = () => {}): Store {
  if (!dataDir) return new Store(new Database(":memory:", onChange));
  const letGo = holdFolder(dataDir);
  const path = join(dataDir, FILE_NAME);
  try {
    takeOver(dataDir, path);
    // A server that was started once by another user leaves files that this one can't use.
    for (const file of [path, `${path}-wal`, `${path}-shm`]) {
      if (existsSync(file)) accessSync(file, constants.R_OK | constants.W_OK);
    }
    if (!hasContent(path)) assertNew(path, join(dataDir, KEY_NAME), `${path}-wal`);
    else if (!checkFile(path)) assertNew(path, join(dataDir, KEY_NAME));
    const database = new Database(path, onChange);
    const store = new Store(database, letGo);
    // It could be read, so that it may be written to.
    skipLost(database);
    return store;
  } catch (error) {
    letGo();
    throw isDamage(error) ? damaged(path) : error;
  }
}

/** Devices may know later positions: a power cut takes the last seconds, and the file may be a copy from before. */
function skipLost(database: Database): void {
  try {
    database.skip(MOST_LOST);
  } catch (error) {
    // A full disk can still be read.
    const { message } = error as Error;
    console.error(
      `Nothing can be saved now (${message}). After a power cut devices may miss something.`,
    );
  }
}

/** SQLite would throw away what lies beside a main file that is gone. */
function assertNew(path: string, ...others: string[]): void {
  const left = others.find(hasContent);
  if (!left) return;
  throw new StartError(
    `${path} is missing or empty, but ${left} is there, so the server can't start. Nothing was changed. ` +
      `Put the data or a copy of it back. To begin anew, set DATA_DIR to another folder, or remove ${left}.`,
  );
}
