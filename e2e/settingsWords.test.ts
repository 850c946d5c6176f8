import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { type Phone, withApp } from "./app";
import { PASSWORD, registerAccount } from "./steps";

const app = withApp();

const button = ({ page }: Phone, name: string | RegExp) => page.getByRole("button", { name });
const nameField = ({ page }: Phone) => page.getByLabel("Display name", { exact: true });

/** Keeps requests to an address from the server until the returned function is called. */
async function hold(page: Page, address: string): Promise<() => void> {
  let isHeld = true;
  await page.route(address, async (route) => {
    while (isHeld) await page.waitForTimeout(50);
    await route.continue().catch(() => undefined);
  });
  return () => {
    isHeld = false;
  };
}

async function openProfile(name: string): Promise<Phone> {
  const phone = await app.openPhone();
  await registerAccount(phone, name);
  await phone.page.getByRole("tab", { name: /^Settings/ }).click();
  await button(phone, /^Edit Profile/).click();
  await expect.poll(() => nameField(phone).isEditable()).toBe(true);
  return phone;
}

test("Enter saves a new name", async () => {
  const phone = await openProfile("Ann Lee");
  await nameField(phone).fill("Anna Lee");
  await nameField(phone).press("Enter");
  await phone.page.getByRole("heading", { name: "Anna Lee" }).waitFor({ timeout: 5000 });
});

test("a profile photo on its way can be seen", async () => {
  const phone = await openProfile("Ben Lee");
  const { page } = phone;
  const letGo = await hold(page, "**/v1/account/avatar");
  const chooser = page.waitForEvent("filechooser");
  await button(phone, "Change Photo").click();
  const photo = sharp({ create: { width: 64, height: 64, channels: 3, background: "green" } });
  const buffer = await photo.png().toBuffer();
  await (await chooser).setFiles({ name: "me.png", mimeType: "image/png", buffer });
  const sign = button(phone, "Change Photo").getByRole("progressbar");
  await sign.waitFor({ timeout: 5000 });
  letGo();
  await sign.waitFor({ state: "detached" });
});

test("a change that waits for the line says so", async () => {
  const phone = await openProfile("Cat Lee");
  const { page } = phone;
  const letGo = await hold(page, "**/v1/account/profile");
  await nameField(phone).fill("Cat Moor");
  await button(phone, "Save").click();
  await page.context().setOffline(true);
  const waiting = page.getByText("Waiting for network…");
  await waiting.waitFor();
  await page.context().setOffline(false);
  await waiting.waitFor({ state: "detached" });
  letGo();
  await page.getByRole("heading", { name: "Cat Moor" }).waitFor();
});

test("a new password waits for no line, but for the person", async () => {
  const phone = await openProfile("Dan Lee");
  const { page } = phone;
  await button(phone, "Back").click();
  await button(phone, /^Privacy & Security/).click();
  await button(phone, "Change Password").click();
  await page.getByLabel("Current Password").fill(PASSWORD);
  await page.getByLabel("New Password", { exact: true }).fill("another horse");
  await page.getByLabel("Confirm New Password").fill("another horse");
  const change = button(phone, "Change Password").last();
  await page.context().setOffline(true);
  await page.getByText("Waiting for network…").waitFor();
  expect(await change.isDisabled()).toBe(true);
  await page.context().setOffline(false);
  await change.click();
  await page.getByText(/^Password changed\./).waitFor();
});
