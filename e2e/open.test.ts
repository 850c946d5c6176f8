import { expect, test } from "vitest";
import { withApp } from "./app";
import { enterServer, registerAccount } from "./steps";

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

test("a part of the app is asked for until its place no longer answers with another page", async () => {
  const phone = await app.openPhone();
  let answers = 0;
  await phone.page.route(/\/accountEntry-[^/]+\.js/, (route) => {
    answers += 1;
    if (answers > 1) return route.continue();
    return route.fulfill({ contentType: "text/html", body: "<!doctype html><p>Room number" });
  });
  await phone.page.reload();
  await enterServer(phone);
  expect(answers).toBe(2);
});

test("a page whose part of the app does not come leads back", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await page.route(/\/settingsScreens-/, (route) => route.abort());
  await registerAccount(phone, "Una Lee");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  const appearance = page.getByRole("button", { name: "Appearance" });
  await appearance.click();
  await page.getByRole("heading", { name: "Loading…" }).waitFor();
  await page.getByRole("button", { name: "Back", exact: true }).click();
  await appearance.click();
  await page.getByRole("heading", { name: "Loading…" }).waitFor();
  // By now the page rests, and nothing but its title may take the focus.
  await page.waitForTimeout(500);
  await page.unroute(/\/settingsScreens-/);
  const title = page.getByRole("heading", { name: /^Appearance/ });
  await expect.poll(() => title.evaluate((node) => node === document.activeElement)).toBe(true);
});

test("the page frame is right before any script, and its notice is true to this server", async () => {
  const { page, errors } = await app.openPhone({ locale: "ar", colorScheme: "dark" });
  await page.getByRole("button", { name: "متابعة" }).waitFor();
  const frame = () =>
    page.evaluate(() => {
      const { overscrollBehaviorX } = getComputedStyle(document.documentElement);
      const { backgroundColor } = getComputedStyle(document.body);
      const { lang, dir } = document.documentElement;
      return { overscrollBehaviorX, backgroundColor, lang, dir };
    });
  const dark = { overscrollBehaviorX: "none", backgroundColor: "rgb(8, 6, 5)" };
  expect(await frame()).toEqual({ ...dark, lang: "ar", dir: "rtl" });
  const [notice] = await Promise.all([
    page.waitForEvent("popup").catch(() => page.context().waitForEvent("page")),
    page.getByRole("link").click(),
  ]);
  await notice.getByRole("heading", { name: "ما يرسله التطبيق" }).waitFor();
  expect(errors).toEqual([]);

  await page.route("**/*.js", (route) => route.abort());
  await page.reload();
  expect(await frame()).toMatchObject(dark);
});

test("the first screen fetches its own part of the app only", async () => {
  const { page } = await app.openPhone();
  await page.getByRole("button", { name: "Continue" }).waitFor();
  const bytes = await page.evaluate(() =>
    // Those that the page names itself; the app adds its later parts without "defer".
    [...document.querySelectorAll<HTMLScriptElement>("script[defer]")]
      .map(({ src }) => performance.getEntriesByName(src)[0] as PerformanceResourceTiming)
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0),
  );
  // An empty app of this toolkit has 258 KB; `npm run bench start` measures both.
  expect(bytes / 1000).toBeLessThan(0.8 * 258);
});

test("a browser that lacks what the scripts need says that it is too old", async () => {
  const { page } = await app.openPhone();
  await page.route(`${app.server.origin}/`, async (route) => {
    const response = await route.fetch();
    const html = await response.text();
    await route.fulfill({ response, body: html.replace("contain: strict", "contain: unknown") });
  });
  await page.reload();
  await page.getByText(/This browser is too old/).waitFor();
  expect(await page.getByRole("button").count()).toBe(0);
});
