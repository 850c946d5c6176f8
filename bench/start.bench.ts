import { mkdtemp, readFile, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type Browser, chromium } from "playwright-core";
import { findChromium } from "../e2e/chromium";
import { root } from "../scripts/command";
import { buildWebApp } from "../scripts/webBuild";
import { type RunningServer, startServer } from "../server/listen";
import { buildPage } from "./buildPage";
import type { Measurement } from "./Measurement";

const ROUNDS = 15;

/** From opening the page to a first screen that can be used, against an empty app of the same toolkit. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "pelio-chat-start-"));
  const servers: RunningServer[] = [];
  let browser: Browser | undefined;
  try {
    const serve = async (name: string, webDir: string) => {
      const dataDir = join(folder, `${name}-data`);
      const server = await startServer({ port: 0, host: "localhost", dataDir, webDir });
      servers.push(server);
      return server.origin;
    };
    await buildWebApp();
    const webDir = resolve(root, process.env.WEB_DIR || "dist/web");
    const emptyDir = await buildPage("bench/emptyApp.tsx", webDir, join(folder, "empty"));
    const app = await serve("app", webDir);
    const empty = await serve("empty", emptyDir);

    browser = await chromium.launch({ executablePath: findChromium() });
    const times: { app: number; empty: number }[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      times.push({ app: await startMs(browser, app), empty: await startMs(browser, empty) });
    }
    const ratio = median(times.map((time) => time.app)) / median(times.map((time) => time.empty));
    return [
      { name: "opening the app to a usable first screen, against an empty app", ratio, aim: 1 },
      {
        name: "scripts of the first screen, compressed, against an empty app",
        ratio: (await scriptBytes(webDir)) / (await scriptBytes(emptyDir)),
        aim: 0.8,
        isExact: true,
      },
    ];
  } finally {
    await browser?.close();
    for (const server of servers) await server.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** Of the scripts that a page loads at once, as a browser gets them. */
async function scriptBytes(webDir: string): Promise<number> {
  const html = await readFile(join(webDir, "index.html"), "utf8");
  let bytes = 0;
  for (const [, path = ""] of html.matchAll(/<script src="([^"]+)"/g)) {
    bytes += (await stat(join(webDir, `${path}.br`))).size;
  }
  return bytes;
}

/**
 * Tells the time once the frame with the first button that can be pressed is drawn. A text, because the
 * page does not know what a compiled function refers to.
 */
const watchForButton = `(function look() {
  const button = document.querySelector('[role="button"]:not([aria-disabled="true"])');
  const usable = button?.checkVisibility({ opacityProperty: true });
  if (usable) setTimeout(() => console.log(performance.now()));
  else requestAnimationFrame(look);
})()`;

/** A browser that has never seen the page, up to the first button that can be pressed. */
async function startMs(browser: Browser, origin: string): Promise<number> {
  const page = await browser.newPage();
  await page.addInitScript(watchForButton);
  // The page tells by itself: asking it would cost it time in the middle of its start.
  const usable = page.waitForEvent("console");
  await page.goto(origin, { waitUntil: "commit" });
  const milliseconds = Number((await usable).text());
  await page.close();
  return milliseconds;
}

function median(times: number[]): number {
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;
}
