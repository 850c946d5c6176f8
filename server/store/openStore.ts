import { statSync } from "node:fs";
import { join } from "node:path";
import { StartError } from "../failures";
import { Database } from "./Database";
import { holdFolder } from "./holdFolder";
import { Store } from "./Store";
import { takeOver } from "./takeOver";

const FILE_NAME = "accounts-and-messages.sqlite";
/** More changes than a server makes in the time that a system keeps them in its memory. */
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
    const wasCutOff = (statSync(`${path}-wal`, { throwIfNoEntry: false })?.size ?? 0) > 0;
    const database = new Database(path, onChange);
    if (wasCutOff) skipLost(database);
    return new Store(database, letGo);
  } catch (error) {
    letGo();
    throw isDamage(error) ? damaged(path) : error;
  }
}

/** A power cut can take the last seconds, and devices know their positions. */
function skipLost(database: Database): void {
  try {
    database.skip(MOST_LOST);
  } catch (error) {
    // A full disk can still be read.
    console.error("Devices may miss something if there was a power cut:", error);
  }
}

function isDamage(error: unknown): boolean {
  const { code = "" } = error as { code?: string };
  return error instanceof SyntaxError || /^SQLITE_(NOTADB|CORRUPT)/.test(code);
}

function damaged(path: string): StartError {
  return new StartError(
    `${path} is damaged, so the server can't start. Nothing in it was changed. ` +
      `Put a copy from before in its place, and remove the files beside it that end in -wal and -shm.`,
  );
}
