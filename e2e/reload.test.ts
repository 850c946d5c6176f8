import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type Browser, type BrowserContext, chromium } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type RunningServer, startServer } from "../server/listen";
import { PLAIN_HOST } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, signIn, untilSignedIn } from "./steps";

const MINUTE_MS = 60_000;
/** How long the server's minute takes here: enough for a busy machine to load a page. */
const SHORT_MS = 15_000;

const begin = globalThis.setTimeout;
let dataDir: string;
let server: RunningServer;
let browser: Browser;

beforeAll(async () => {
  globalThis.setTimeout = ((work: () => void, ms?: number, ...given: []) =>
    begin(work, ms === MINUTE_MS ? SHORT_MS : ms, ...given)) as typeof setTimeout;
  dataDir = await mkdtemp(join(tmpdir(), "pelio-chat-"));
  const webDir = resolve(__dirname, "../dist/web");
  const allowedHosts = [PLAIN_HOST];
  [server, browser] = await Promise.all([
    startServer({ port: 0, host: "localhost", dataDir, webDir, allowedHosts }),
    chromium.launch({
      executablePath: process.env.CHROMIUM_PATH,
      args: [`--host-resolver-rules=MAP ${PLAIN_HOST} 127.0.0.1`],
    }),
  ]);
});
afterAll(async () => {
  await browser?.close();
  await server?.close();
  globalThis.setTimeout = begin;
  await rm(dataDir, { recursive: true, force: true });
});

async function openTab(context: BrowserContext, host: string) {
  const page = await context.newPage();
  await page.goto(server.origin.replace("localhost", host));
  return { page, errors: [] };
}

test.each([
  ["at an address with encryption", "localhost", "Ada"],
  ["at one without", PLAIN_HOST, "Bea"],
])("twenty reloads leave one sign-in, and a closed tab none: %s", async (_, host, name) => {
  const person = await Correspondent.register(server.origin, name);
  const browsers = async () => {
    const { items } = await person.api.listDevices({ limit: 100 });
    return items.filter(({ current }) => !current).map(({ platform }) => platform);
  };
  const context = await browser.newContext({ locale: "en-US" });
  const phone = await openTab(context, host);
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  for (let count = 0; count < 20; count += 1) {
    // While the browser still changes to the last one, it refuses.
    await vi.waitFor(() => phone.page.reload({ waitUntil: "commit" }), { timeout: 10_000 });
    // It is interrupted wherever it stands.
    await phone.page.waitForTimeout(count * 20);
  }
  await untilSignedIn(phone);
  await phone.page.waitForTimeout(SHORT_MS);
  expect(await browsers()).toEqual(["web"]);

  // Somebody who opens the app anew is a stranger.
  const other = await openTab(context, host);
  await enterServer(other);
  await phone.page.close();
  expect(await browsers()).toEqual(["web"]);
  await expect.poll(browsers, { timeout: 2 * SHORT_MS }).toEqual([]);
  await person.leave();
  await context.close();
});
