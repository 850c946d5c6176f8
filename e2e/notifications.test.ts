import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, signIn, signOut, untilSignedIn } from "./steps";

const app = withApp();

/** What the browser shows, the oldest first. */
function shownNotifications(page: Page) {
  return page.evaluate(async () => {
    const registration = await navigator.serviceWorker.getRegistration("/");
    const shown = (await registration?.getNotifications()) ?? [];
    return shown.map(({ title, body, silent }) => ({ title, body, silent }));
  });
}

test("spike", async () => {
  const phone = await app.openPhone({ permissions: ["notifications"] });
  const { page } = phone;
  page.on("console", (m) => console.log("PAGE", m.text()));
  const ann = await Correspondent.register(app.server.origin, "Ann");
  const bob = await Correspondent.register(app.server.origin, "Bob");
  await ann.befriend(bob);
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  await page.getByRole("button", { name: /^Bob/ }).waitFor();
  await page.waitForTimeout(1500);
  await bob.write(ann, "Hello there");
  for (let i = 0; i < 10; i++) {
    await page.waitForTimeout(300);
    console.log(i, await page.title(), JSON.stringify(await shownNotifications(page)));
  }
  await page.getByRole("button", { name: /^Bob/ }).click();
  await page.waitForTimeout(1500);
  console.log("read", await page.title(), JSON.stringify(await shownNotifications(page)));
  await signOut(phone).catch(() => {});
  await page.waitForTimeout(1500);
  console.log("out", await page.title(), JSON.stringify(await shownNotifications(page)));
  expect(phone.errors).toEqual([]);
}, 60000);
