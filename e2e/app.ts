import { join, resolve } from "node:path";
import { type Browser, type BrowserContextOptions, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll } from "vitest";
import { TestServer } from "./TestServer";

/** As people at home open the app: leads to the test server too, and the browser encrypts nothing there. */
export const PLAIN_HOST = "192.168.1.20";

const screenshots = resolve(__dirname, "screenshots");

export interface Phone {
  page: Page;
  /** Errors of the page and its console since it was opened. */
  errors: string[];
}

export interface App {
  readonly server: TestServer;
  /** A person's phone: storage of its own, the app open. Closed after the test. */
  openPhone(options?: BrowserContextOptions): Promise<Phone>;
}

export interface AppOptions {
  /** A picture, saved as .mjpeg, that the cameras of the phones see. */
  readonly cameraFile?: string;
}

/** Gives the tests of one file a local server and a browser. Call it at the top of the file. */
export function withApp({ cameraFile }: AppOptions = {}): App {
  let server: TestServer;
  let browser: Browser;
  let phones: Phone[] = [];

  beforeAll(async () => {
    [server, browser] = await Promise.all([
      TestServer.start(),
      chromium.launch({
        executablePath: process.env.CHROMIUM_PATH,
        args: [
          "--disable-quic",
          `--host-resolver-rules=MAP ${PLAIN_HOST} 127.0.0.1`,
          "--use-fake-device-for-media-stream",
          ...(cameraFile ? [`--use-file-for-fake-video-capture=${cameraFile}`] : []),
        ],
      }),
    ]);
  });

  afterEach(async ({ task }) => {
    const failed = task.result?.state === "fail";
    for (const [index, { page }] of phones.entries()) {
      if (failed) await screenshot(page, `failed ${task.name} ${index + 1}`).catch(() => {});
      await page.context().close();
    }
    phones = [];
  });

  afterAll(async () => {
    await browser?.close();
    await server?.close();
  });

  return {
    get server() {
      return server;
    },
    async openPhone(options) {
      const context = await browser.newContext({
        viewport: { width: 390, height: 844 },
        hasTouch: true,
        isMobile: true,
        locale: "en-US",
        ...options,
      });
      const page = await context.newPage();
      const phone: Phone = { page, errors: [] };
      phones.push(phone);
      page.on("pageerror", (error) => phone.errors.push(String(error)));
      page.on("console", (message) => {
        if (message.type() === "error") phone.errors.push(message.text());
      });
      await page.goto(server.origin);
      return phone;
    },
  };
}

/** Saves what a page shows to e2e/screenshots/ and gives the file's path. */
export async function screenshot(page: Page, name: string): Promise<string> {
  const path = join(screenshots, `${name.replace(/[^\p{L}\p{N}]+/gu, "-")}.png`);
  await page.screenshot({ path });
  return path;
}
