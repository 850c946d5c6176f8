import { existsSync } from "node:fs";
import { mkdir, rename, rm, stat, utimes } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import { earlierFolder } from "../server/static";
import { filesOf } from "./sourceFingerprint";

/** Longer than a sign-in of a browser lasts: whoever signs in again on such a page needs parts that it has not fetched. */
const KEPT_MS = 60 * 24 * 3_600_000;
/** Whoever changes the app builds it many times a day, each time with 8 MB that are new. */
const MOST_BYTES = 200 * 1024 * 1024;

/**
 * Pages that are open go on fetching the parts that they were built with, so what the next build lacks stays beside it
 * for a while. Such a file has the time at which it was replaced.
 */
export async function keepEarlierFiles(webDir: string, next: string): Promise<void> {
  const folder = earlierFolder(webDir);
  const now = new Date();
  for (const file of await filesOf(webDir)) {
    const path = relative(webDir, file);
    if (existsSync(join(next, path))) continue;
    const kept = join(folder, path);
    await mkdir(dirname(kept), { recursive: true });
    await rename(file, kept);
    await utimes(kept, now, now);
  }

  const paths = await filesOf(folder);
  const files = await Promise.all(paths.map(async (path) => ({ path, facts: await stat(path) })));
  let bytes = 0;
  for (const { path, facts } of files.sort((a, b) => b.facts.mtimeMs - a.facts.mtimeMs)) {
    bytes += facts.size;
    if (facts.mtimeMs < now.getTime() - KEPT_MS || bytes > MOST_BYTES) await rm(path);
  }
}
