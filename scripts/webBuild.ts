import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join, relative, resolve } from "node:path";
import { root, runPackage } from "./command";
import { compressFiles } from "./compressFiles";
import { joinSharedPart } from "./joinSharedPart";
import { writePrivacyPages } from "./privacyPages";

/** All that the bundle is made from. */
const sources = [
  "lib",
  "core",
  "platform",
  "mobile",
  "assets",
  "public",
  "index.ts",
  "app.config.ts",
  "babel.config.js",
  "metro.config.js",
  "package-lock.json",
  "scripts/compressFiles.ts",
  "scripts/joinSharedPart.ts",
  "scripts/languageFiles.ts",
  "scripts/privacyPages.ts",
  "scripts/webBuild.ts",
];

/** Builds the web app as a preview build, unless the last build came from the same sources. */
export async function buildWebApp(): Promise<void> {
  const webDir = resolve(root, process.env.WEB_DIR || "dist/web");
  const fingerprintFile = `${webDir}.fingerprint`;
  const fingerprint = await fingerprintSources();
  const built = existsSync(webDir) && (await readFile(fingerprintFile, "utf8").catch(() => ""));
  if (built === fingerprint) return;

  console.log("Building the web app (about half a minute) …");
  const fresh = `${webDir}-${process.pid}`;
  try {
    const build = await runPackage(
      "expo/bin/cli",
      ["export", "-p", "web", "--output-dir", relative(root, fresh)],
      { quiet: true, env: { CI: "1", EXPO_OFFLINE: "1", EXPO_PUBLIC_PREVIEW_BUILD: "1" } },
    );
    if (!build.ok) throw new Error(`${build.output}\nThe web app could not be built.`);
    await joinSharedPart(fresh);
    await writePrivacyPages(fresh);
    await compressFiles(fresh);
    // Swapped in when complete, so that a running server never serves half a build.
    await rm(fingerprintFile, { force: true });
    await rm(webDir, { recursive: true, force: true });
    await rename(fresh, webDir);
    await writeFile(fingerprintFile, fingerprint);
  } finally {
    await rm(fresh, { recursive: true, force: true });
  }
}

async function fingerprintSources(): Promise<string> {
  const hash = createHash("sha256");
  for (const source of sources) {
    for (const file of await filesOf(join(root, source))) {
      hash.update(`${relative(root, file)}\0`).update(await readFile(file));
    }
  }
  return hash.digest("hex");
}

/** The files below a path, or the path itself when it is a file. */
async function filesOf(path: string): Promise<string[]> {
  if (!existsSync(path)) return [];
  const entries = await readdir(path, { recursive: true, withFileTypes: true }).catch(() => null);
  if (!entries) return [path];
  return entries
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort();
}
