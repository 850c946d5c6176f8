import sharp from "sharp";
import { expect, test } from "vitest";
import { type Phone, withApp } from "./app";
import { PASSWORD, registerAccount } from "./steps";

const app = withApp();

const button = ({ page }: Phone, name: string | RegExp) => page.getByRole("button", { name });
const waiting = ({ page }: Phone) => page.getByRole("heading", { name: "Waiting for network…" });

async function openSettings(name: string, ...rows: RegExp[]): Promise<Phone> {
  const phone = await app.openPhone();
  await registerAccount(phone, name);
  await phone.page.getByRole("tab", { name: /^Settings/ }).click();
  for (const row of rows) await button(phone, row).click();
  return phone;
}

test("Enter saves a new name, and the page says that this waits for the line", async () => {
  const phone = await openSettings("Ann Lee", /^Edit Profile/);
  const { page } = phone;
  const name = page.getByLabel("Display name", { exact: true });
  await expect.poll(() => name.isEditable()).toBe(true);
  await page.context().setOffline(true);
  await waiting(phone).waitFor();
  await name.fill("Anna Lee");
  await name.press("Enter");
  await page.context().setOffline(false);
  await page.getByRole("heading", { name: "Anna Lee" }).waitFor();
  await waiting(phone).waitFor({ state: "detached" });
});

test("a profile photo on its way can be seen", async () => {
  const phone = await openSettings("Ben Lee", /^Edit Profile/);
  const { page } = phone;
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route("**/v1/account/avatar", async (route) => {
    await held;
    await route.continue();
  });
  const chooser = page.waitForEvent("filechooser");
  await button(phone, "Change Photo").click();
  const photo = sharp({ create: { width: 64, height: 64, channels: 3, background: "green" } });
  const buffer = await photo.png().toBuffer();
  await (await chooser).setFiles({ name: "me.png", mimeType: "image/png", buffer });
  const sign = button(phone, "Change Photo").getByRole("progressbar");
  await sign.waitFor();
  letGo();
  await sign.waitFor({ state: "detached" });
});

test("a new password waits for no line, but for the person", async () => {
  const phone = await openSettings("Cat Lee", /^Privacy & Security/, /^Change Password/);
  const { page } = phone;
  await page.getByLabel("Current Password").fill(PASSWORD);
  await page.getByLabel("New Password", { exact: true }).fill("another horse");
  await page.getByLabel("Confirm New Password").fill("another horse");
  const change = button(phone, "Change Password").last();
  await page.context().setOffline(true);
  await waiting(phone).waitFor();
  expect(await change.isDisabled()).toBe(true);
  await page.context().setOffline(false);
  await change.click();
  await page.getByText(/^Password changed\./).waitFor();
});
