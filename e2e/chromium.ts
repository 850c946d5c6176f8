import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** The browser to test in: CHROMIUM_PATH, or one on PATH, or on Debian as root one installed now. */
export function findChromium(): string {
  const chosen = process.env.CHROMIUM_PATH;
  if (chosen) {
    if (existsSync(chosen)) return chosen;
    throw new Error(`CHROMIUM_PATH names no file: ${chosen}`);
  }
  const found = onPath();
  if (found) return found;
  if (existsSync("/etc/debian_version") && process.getuid?.() === 0) {
    installWithApt();
    const installed = onPath();
    if (installed) return installed;
  }
  throw new Error("The browser tests need Chromium: install it, or set CHROMIUM_PATH to it.");
}

function onPath(): string | undefined {
  const folders: string[] = (process.env.PATH ?? "").split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync);
}

function installWithApt(): void {
  console.log("Installing Chromium for the browser tests …");
  const run = (...args: string[]) =>
    execFileSync("apt-get", ["-q", ...args], {
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
      stdio: ["ignore", "ignore", "inherit"],
    });
  run("update");
  run("install", "-y", "--no-install-recommends", "chromium", "fonts-noto-cjk", "fonts-noto-core");
}
