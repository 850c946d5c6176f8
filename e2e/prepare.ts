import { buildWebApp } from "../scripts/webBuild";
import { findChromium } from "./chromium";

/** Runs once before all browser tests; the workers inherit the environment. */
export default async function prepare(): Promise<void> {
  process.env.CHROMIUM_PATH = findChromium();
  await buildWebApp();
}
