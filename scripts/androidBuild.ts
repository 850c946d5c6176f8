import { existsSync } from "node:fs";
import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join, relative } from "node:path";
import { root, runPackage } from "./command";
import { sourceFingerprint } from "./sourceFingerprint";

const folder = join(root, "dist/android");

/**
 * Builds Android's script as a preview build, unless the last build came from the same sources, and returns its path.
 * It stays a text: a phone's engine compiles it, Node can run it.
 */
export async function buildAndroidScript(): Promise<string> {
  const fingerprintFile = `${folder}.fingerprint`;
  const fingerprint = await sourceFingerprint(["scripts/androidBuild.ts"]);
  const built = existsSync(folder) && (await readFile(fingerprintFile, "utf8").catch(() => ""));
  if (built !== fingerprint) {
    console.log("Building Android's script (about half a minute) …");
    await rm(folder, { recursive: true, force: true });
    const build = await runPackage(
      "expo/bin/cli",
      ["export", "-p", "android", "--no-bytecode", "--output-dir", relative(root, folder)],
      { quiet: true, env: { CI: "1", EXPO_OFFLINE: "1", EXPO_PUBLIC_PREVIEW_BUILD: "1" } },
    );
    if (!build.ok) throw new Error(`${build.output}\nAndroid's script could not be built.`);
    await writeFile(fingerprintFile, fingerprint);
  }
  const scripts = join(folder, "_expo/static/js/android");
  const [script = ""] = await readdir(scripts);
  return join(scripts, script);
}
