import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { join, relative } from "node:path";
import { root } from "./command";

/** What every build of the app is made from. */
const appSources = [
  "lib",
  "core",
  "platform",
  "mobile",
  "assets",
  "index.ts",
  "app.config.ts",
  "babel.config.js",
  "metro.config.js",
  "package-lock.json",
  "scripts/languageFiles.ts",
];

/** Changes with the app's sources, and with those that one build needs besides. */
export async function sourceFingerprint(others: readonly string[]): Promise<string> {
  const hash = createHash("sha256");
  for (const source of [...appSources, ...others]) {
    for (const file of await filesOf(join(root, source))) {
      hash.update(`${relative(root, file)}\0`).update(await readFile(file));
    }
  }
  return hash.digest("hex");
}

/** The files below a path, or the path itself when it is a file. */
export async function filesOf(path: string): Promise<string[]> {
  if (!existsSync(path)) return [];
  const entries = await readdir(path, { recursive: true, withFileTypes: true }).catch(() => null);
  if (!entries) return [path];
  return entries
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort();
}
