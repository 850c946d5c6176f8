import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll } from "vitest";
import { root, runPackage } from "../scripts/command";

const folder = resolve(root, "dist/gallery");
const origin = "http://localhost";

export interface Look {
  readonly theme?: "light" | "dark";
  readonly language?: string;
  readonly wallpaper?: string;
  readonly width?: number;
  readonly height?: number;
  readonly reducedMotion?: boolean;
}

export interface GalleryPage {
  readonly page: Page;
  readonly errors: readonly string[];
}

/** Every control of the interface on pages of its own, which the app does not contain. */
export function withGallery(): { open(name: string, look?: Look): Promise<GalleryPage> } {
  let browser: Browser;

  beforeAll(async () => {
    await build();
    browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH });
  }, 240_000);
  afterAll(() => browser?.close());

  return {
    async open(name, { width = 390, height = 844, reducedMotion = false, ...query } = {}) {
      const page = await browser.newPage({
        viewport: { width, height },
        reducedMotion: reducedMotion ? "reduce" : "no-preference",
      });
      const errors: string[] = [];
      page.on("pageerror", (error) => errors.push(String(error)));
      page.on("console", (message) => {
        if (message.type() === "error") errors.push(message.text());
      });
      await page.route("**/*", async (route) => {
        const path = join(folder, new URL(route.request().url()).pathname);
        if (path.startsWith(`${folder}/`) && existsSync(path) && path !== `${folder}/`) {
          await route.fulfill({ path });
        } else {
          await route.fulfill({ contentType: "text/html", body: html });
        }
      });
      await page.goto(`${origin}/?${new URLSearchParams({ ...query })}#${name}`);
      await page.getByRole("main").waitFor();
      return { page, errors };
    },
  };
}

const html = `<!doctype html><html lang="en"><head><title>Controls</title>
<meta name="viewport" content="width=device-width">
<style>html, body, #root { height: 100%; margin: 0 } #root { display: flex }</style>
</head><body><div id="root"></div><script src="/index.js"></script></body></html>`;

async function build(): Promise<void> {
  const { ok, output } = await runPackage(
    "expo/bin/cli",
    [
      "export:embed",
      ...["--platform", "web", "--dev", "false"],
      ...["--entry-file", "mobile/ui/gallery/index.ts"],
      ...["--bundle-output", join(folder, "index.js"), "--assets-dest", folder],
    ],
    { quiet: true, env: { CI: "1", EXPO_OFFLINE: "1" } },
  );
  if (!ok) throw new Error(`${output}\nThe gallery could not be built.`);
}
