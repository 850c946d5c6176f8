import { expect, test } from "vitest";
import { withApp } from "./app";

const app = withApp();

test("the app opens without an error", async () => {
  const { page, errors } = await app.openPhone();
  await page.getByText("Pelio Chat").first().waitFor();
  expect(errors).toEqual([]);
});

test("a phone in Arabic is Arabic from the first drawing on", async () => {
  const { page, errors } = await app.openPhone({ locale: "ar" });
  await page.addInitScript(`
    window.shown = new Set();
    new MutationObserver(() => window.shown.add(document.body?.textContent))
      .observe(document, { childList: true, characterData: true, subtree: true });
  `);
  await page.reload();
  await page.getByRole("button", { name: "متابعة" }).waitFor();
  const shown: string[] = await page.evaluate("[...window.shown]");
  expect(shown.some((text) => text.includes("متابعة"))).toBe(true);
  expect(shown.filter((text) => text.includes("Continue"))).toEqual([]);
  expect(errors).toEqual([]);
});

test("English stands in for a language whose texts do not come, until they do", async () => {
  const { page, errors } = await app.openPhone({ locale: "de" });
  await page.getByRole("button", { name: "Weiter" }).waitFor();

  const fetched: string[] = [];
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(/\/(de|fr|ja|zh-TW)-[^/]+\.js$/, async (route) => {
    fetched.push(new URL(route.request().url()).pathname);
    await released;
    await route.continue();
  });
  await page.reload();
  await page.getByRole("button", { name: "Continue" }).waitFor();
  release();
  await page.getByRole("button", { name: "Weiter" }).waitFor();
  expect(fetched).toEqual([expect.stringContaining("/de-")]);
  expect(errors).toEqual([]);
});
