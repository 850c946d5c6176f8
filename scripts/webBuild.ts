import { existsSync } from "node:fs";
import { cp, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { join, relative, resolve } from "node:path";
import { root, runPackage } from "./command";
import { compressFiles } from "./compressFiles";
import { joinSharedPart } from "./joinSharedPart";
import { writePrivacyPages } from "./privacyPages";
import { sourceFingerprint } from "./sourceFingerprint";

const sources = [
  "public",
  "scripts/compressFiles.ts",
  "scripts/joinSharedPart.ts",
  "scripts/privacyPages.ts",
  "scripts/webBuild.ts",
];

/** Builds the web app as a preview build, unless the last build came from the same sources. */
export async function buildWebApp(): Promise<void> {
  const webDir = resolve(root, process.env.WEB_DIR || "dist/web");
  const fingerprintFile = `${webDir}.fingerprint`;
  const fingerprint = await sourceFingerprint(sources);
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
    await keepEarlierScripts(webDir, fresh);
    // Swapped in when complete, so that a running server never serves half a build.
    await rm(fingerprintFile, { force: true });
    await rm(webDir, { recursive: true, force: true });
    await rename(fresh, webDir);
    await writeFile(fingerprintFile, fingerprint);
  } finally {
    await rm(fresh, { recursive: true, force: true });
  }
}

const scriptFolder = "_expo/static/js/web";
const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

/** Pages that are open go on fetching the parts that they were built with. */
async function keepEarlierScripts(earlier: string, fresh: string): Promise<void> {
  const from = join(earlier, scriptFolder);
  for (const name of existsSync(from) ? await readdir(from) : []) {
    const { mtimeMs } = await stat(join(from, name));
    if (Date.now() - mtimeMs > KEPT_MS) continue;
    const [source, target] = [from, join(fresh, scriptFolder)].map((folder) => join(folder, name));
    await cp(source as string, target as string, { force: false, preserveTimestamps: true });
  }
}
