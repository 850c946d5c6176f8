import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { openChat } from "./chatSteps";
import { settled } from "./settled";
import { enterServer, registerAccount, signIn, untilSignedIn } from "./steps";

const app = withApp();

test("what an account prefers holds at once, and after a change without an answer it is read again", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const button = (name: string | RegExp) => page.getByRole("button", { name });
  await registerAccount(phone, "Ann Lee");
  await page.getByRole("tab", { name: /^Settings/ }).click();

  await button(/^Privacy & Security/).click();
  const search = page.getByRole("switch", { name: "Allow Username Search" });
  await expect.poll(() => search.getAttribute("aria-checked")).toBe("true");
  await search.click();
  await page.getByText("Saved.").waitFor();
  expect(await search.getAttribute("aria-checked")).toBe("false");

  // The server makes the change, and its answer is lost.
  await page.route("**/v1/account/preferences/change", async (route) => {
    await route.fetch();
    await route.abort();
  });
  await search.click();
  await button("Reload account settings").waitFor();
  expect(await search.getAttribute("aria-disabled")).toBe("true");
  await page.unroute("**/v1/account/preferences/change");
  await button("Reload account settings").click();
  await expect.poll(() => search.getAttribute("aria-checked")).toBe("true");
  await page.getByRole("button", { name: "Back", exact: true }).click();

  await button(/^Language/).click();
  await button("العربية").click();
  await page.getByRole("heading", { name: "اللغة" }).waitFor();
  await button("Deutsch").click();
  await page.getByRole("heading", { name: "Sprache" }).waitFor();
  const hint = page.getByPlaceholder("Chats durchsuchen");
  expect(await hint.evaluate((field) => getComputedStyle(field).direction)).toBe("ltr");
});

/** From 0 for black to 255 for white, once the page has come to rest. Of the three colours one is enough. */
const brightness = (page: Page, ground: { x: number; y: number }) =>
  settled(async () => {
    const picture = await page.screenshot({ clip: { ...ground, width: 8, height: 8 } });
    const { channels } = await sharp(picture).stats();
    return channels[0]?.mean ?? Number.NaN;
  });

test("a plain chat is as light or dark as the look, and only pictures behind it are dimmed", async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  const [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  // Everything that is pressed here is in sight, so that nothing scrolls away.
  const viewport = { width: 390, height: 1300 };
  const phone = await app.openPhone({ colorScheme: "light", viewport });
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  await openChat(page, "Ben");
  const besideRows = { x: 2, y: 300 };
  expect(await brightness(page, besideRows)).toBeGreaterThan(235);
  await page.emulateMedia({ colorScheme: "dark" });
  expect(await brightness(page, besideRows)).toBeLessThan(30);
  await page.emulateMedia({ colorScheme: "light" });
  await page.getByRole("button", { name: "Back" }).click();

  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Appearance/ }).click();
  const slider = page.getByRole("slider", { name: "Dim wallpaper" });
  const inPreview = { x: 200, y: 84 };
  expect(await brightness(page, inPreview)).toBeGreaterThan(235);
  expect(await slider.getAttribute("aria-disabled")).toBe("true");
  await page.getByRole("button", { name: "Forest Mist" }).click();
  await expect.poll(() => slider.getAttribute("aria-disabled")).not.toBe("true");
  await page.getByText("Saved on this device.").waitFor({ state: "detached" });
  const before = await brightness(page, inPreview);
  await slider.press("ArrowRight");
  expect(await brightness(page, inPreview)).toBeLessThan(before - 5);
  await Promise.all([ann, ben].map((person) => person.leave()));
});
