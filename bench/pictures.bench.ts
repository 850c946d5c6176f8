/*
 * Measures what pictures cost a long chat: scrolling time, rows that shift, memory and picture
 * addresses held. Two pages of one browser show the same chat from the same local server, and in
 * one of them the requests for picture access are refused, so that it shows only boxes. Both load
 * the whole chat first, then scroll the same stretches in turn. Memory and addresses are read
 * after all rounds, when the pages have seen equally much.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { findChromium } from "../e2e/chromium";
import { countAddresses, heldAddresses } from "../e2e/heldAddresses";
import { root } from "../scripts/command";
import { buildWebApp } from "../scripts/webBuild";
import { type RunningServer, startServer } from "../server/listen";
import { PASSWORD } from "./crowdedServer";
import type { Measurement } from "./Measurement";
import { fillPictureChat } from "./pictureChat";
import { median } from "./timing";

const MESSAGES = 2000;
const ROUNDS = 6;
const FRAMES = 240;

/** Scrolling a chat full of pictures against the same chat when its pictures can't be fetched. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "pelio-chat-pictures-"));
  let server: RunningServer | undefined;
  let browser: Browser | undefined;
  try {
    await buildWebApp();
    await fillPictureChat(folder, MESSAGES);
    const webDir = resolve(root, process.env.WEB_DIR || "dist/web");
    // Port 0 lets the system choose a free one; the pages learn it from `server.origin`.
    server = await startServer({ port: 0, host: "localhost", dataDir: folder, webDir });
    // The flag gives pages the `gc()` that `heapBytes` calls.
    browser = await chromium.launch({
      executablePath: findChromium(),
      args: ["--js-flags=--expose-gc"],
    });
    const [pictures, boxes] = await Promise.all([
      openChat(browser, server.origin, ""),
      openChat(browser, server.origin, refusePictures),
    ]);

    const frames: { pictures: number; boxes: number; jumps: number }[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      // The pages take turns within a round, so that a slow spell of the machine is likely to
      // touch both and not just one side of the ratio.
      const { ms, jumps } = await scroll(pictures, round);
      frames.push({ pictures: ms, jumps, boxes: (await scroll(boxes, round)).ms });
    }
    if (process.env.DEBUG) console.log(frames);
    const time = (of: "pictures" | "boxes") => median(frames.map((round) => round[of]));
    const held = { pictures: await heapBytes(pictures), boxes: await heapBytes(boxes) };
    return [
      {
        name: `scrolling ${MESSAGES} messages with pictures, against grey boxes`,
        ratio: time("pictures") / time("boxes"),
        aim: 1.1,
      },
      {
        name: "rows that moved while their pictures loaded",
        ratio: Math.max(...frames.map(({ jumps }) => jumps)),
        aim: 0,
      },
      {
        name: "memory after that, against grey boxes",
        ratio: held.pictures / held.boxes,
        aim: 1.2,
      },
      {
        name: "pictures that the page holds, against the 256 that it may",
        ratio: (await heldAddresses(pictures)) / 256,
        aim: 1,
      },
    ];
  } finally {
    // The browser and server stop before their folder is removed. Either may be undefined if an
    // earlier step failed, and the folder goes even then.
    await browser?.close();
    await server?.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** A text, because the page does not know what a compiled function refers to. */
const refusePictures = `{
  const { fetch } = window;
  window.fetch = (url, ...rest) =>
    String(url).endsWith("/access") ? Promise.reject(new TypeError("Refused")) : fetch(url, ...rest);
}`;

/** Signed in, in the chat, with all its messages loaded. */
async function openChat(browser: Browser, origin: string, script: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, locale: "en-US" });
  // Init scripts run before the page's own, so addresses are counted and `fetch` is replaced
  // before the app can use them. The braces in `refusePictures` keep its `fetch` constant from
  // clashing with the global name.
  await page.addInitScript(countAddresses + script);
  await page.goto(origin);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await button("Continue").click();
  await page.getByLabel("Display name or username").fill("owner");
  await page.getByLabel("Password", { exact: true }).fill(PASSWORD);
  await button("Sign in").click();
  await page.getByRole("button", { name: /^Peer 1,/ }).click();
  await page.getByLabel("Message", { exact: true }).waitFor();
  // Wheel events go to whatever is under the pointer, so it has to rest over the list.
  await page.mouse.move(195, 400);
  // The oldest message, so once it shows, all pages are loaded. It is a text, as only every fourth
  // is a picture, and its wording must match that of `fillPictureChat`.
  const first = page.getByText("Message 1, as long as most of them are.");
  while (!(await first.isVisible())) {
    await page.mouse.wheel(0, -20_000);
    // Each drag loads one page, and ends when the list has come to rest.
    await page.waitForTimeout(250);
  }
  return page;
}

/** How long a quick scroll takes, and how often a row was not where it had to be. */
const scrollChat = (from: number) => `(async () => {
  const list = [...document.querySelectorAll("div")].reduce((tallest, element) =>
    element.scrollHeight > tallest.scrollHeight && getComputedStyle(element).overflowY !== "visible"
      ? element : tallest, document.createElement("div"));
  const frame = () => new Promise(requestAnimationFrame);
  list.scrollTop = ${from};
  for (let wait = 0; wait < 60; wait += 1) await frame();
  const start = performance.now();
  for (let step = 0; step < ${FRAMES}; step += 1) {
    list.scrollTop += 40;
    await frame();
  }
  const ms = performance.now() - start;
  const row = document.elementFromPoint(195, 420);
  const before = row.getBoundingClientRect().top;
  for (let wait = 0; wait < 60; wait += 1) await frame();
  return { ms, jumps: Math.abs(row.getBoundingClientRect().top - before) > 1 ? 1 : 0 };
})()`;

async function scroll(page: Page, round: number): Promise<{ ms: number; jumps: number }> {
  // A page in the background may get no animation frames, and the script waits for them.
  await page.bringToFront();
  // A round covers 240 frames × 40 = 9,600 points, so round 0 starts at 0, round 1 at 9,600 and
  // round 2 at 19,200. A jump is counted as 1 if the row at the middle moves by more than one
  // point in the 60 frames after the scroll.
  return page.evaluate(scrollChat(round * FRAMES * 40));
}

async function heapBytes(page: Page): Promise<number> {
  // Garbage goes first, so that the figure below is close to what the page really holds.
  await page.evaluate("gc()");
  return page.evaluate<number>("performance.memory.usedJSHeapSize");
}
