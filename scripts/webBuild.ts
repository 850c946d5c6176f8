import { existsSync } from "node:fs";
import { readFile, rename, rm, writeFile } from "node:fs/promises";
import { relative, resolve } from "node:path";
import { root, runPackage } from "./command";
import { compressFiles } from "./compressFiles";
import { keepEarlierFiles } from "./earlierFiles";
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

  console.log("Building the web app. This takes half a minute, on a small machine some minutes …");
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
    await keepEarlierFiles(webDir, fresh);
    await rm(webDir, { recursive: true, force: true });
    await rename(fresh, webDir);
    await writeFile(fingerprintFile, fingerprint);
  } finally {
    await rm(fresh, { recursive: true, force: true });
  }
}
