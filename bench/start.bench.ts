import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { besideToolkit } from "./besideToolkit";
import type { Measurement } from "./Measurement";
import { median } from "./timing";

const ROUNDS = 15;

/** From opening the page to a first screen that can be used, against an empty app of the same toolkit. */
export function run(): Promise<Measurement[]> {
  return besideToolkit("bench/emptyApp.tsx", undefined, async (browser, app, empty) => {
    const times: { app: number; empty: number }[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      times.push({
        app: await startMs(browser, app.origin),
        empty: await startMs(browser, empty.origin),
      });
    }
    const ratio = median(times.map((time) => time.app)) / median(times.map((time) => time.empty));
    return [
      { name: "opening the app to a usable first screen, against an empty app", ratio, aim: 1 },
      {
        name: "scripts of the first screen, compressed, against an empty app",
        ratio: (await scriptBytes(app.webDir)) / (await scriptBytes(empty.webDir)),
        aim: 0.8,
        isExact: true,
      },
    ];
  });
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
