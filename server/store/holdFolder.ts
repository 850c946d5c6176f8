import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { StartError } from "../failures";

const held = new Set<string>();

/**
 * Makes sure that one server alone works on a data folder, and returns how it lets go. A process that is
 * gone holds nothing. An empty file whose name tells who holds the folder needs no room on a full disk.
 */
export function holdFolder(dataDir: string): () => void {
  const folder = resolve(dataDir);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (held.has(folder)) throw heldBy(process.pid, folder);
  const own = join(folder, `server.${process.pid}.${startOf(process.pid)}.lock`);
  // Shown before it looks: of two servers that start together at least one sees the other.
  writeFileSync(own, "");
  for (const name of readdirSync(folder)) {
    const [, pid, start] = /^server\.(\d+)\.(\d+)\.lock$/.exec(name) ?? [];
    const path = join(folder, name);
    if (!pid || path === own) continue;
    if (startOf(Number(pid)) === Number(start)) {
      rmSync(own, { force: true });
      throw heldBy(Number(pid), folder);
    }
    rmSync(path, { force: true });
  }
  held.add(folder);
  return () => {
    held.delete(folder);
    rmSync(own, { force: true });
  };
}

function heldBy(pid: number, folder: string): StartError {
  return new StartError(
    `Process ${pid} serves the data in ${folder} already. ` +
      "Stop it first, or set DATA_DIR to a folder of its own for this server.",
  );
}

/**
 * When a process began, as the system counts it, since the number of one that is gone is given away again.
 * Undefined for none; 0 where the system does not tell.
 */
function startOf(pid: number): number | undefined {
  try {
    const facts = readFileSync(`/proc/${pid}/stat`, "utf8");
    // The program's name, in parentheses, may hold anything.
    const [state, ...rest] = facts.slice(facts.lastIndexOf(")") + 2).split(" ");
    return state === "Z" ? undefined : Number(rest[18]);
  } catch {
    // No such process, or no such files on this system.
  }
  try {
    process.kill(pid, 0);
    return 0;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM" ? 0 : undefined;
  }
}
