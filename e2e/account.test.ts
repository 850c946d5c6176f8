import sharp from "sharp";
import { expect, test } from "vitest";
import { createApiClient } from "../core/api/apiClient";
import type { ApiClient } from "../core/api/contract";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, PASSWORD, registerAccount, signIn, signOut, untilSignedIn } from "./steps";

const app = withApp();

const button = ({ page }: Phone, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

async function openSettings(phone: Phone, ...rows: RegExp[]): Promise<void> {
  await phone.page.getByRole("tab", { name: /^Settings/ }).click();
  for (const row of rows) await button(phone, row).click();
}

async function choosePhoto(phone: Phone): Promise<void> {
  const chooser = phone.page.waitForEvent("filechooser");
  await button(phone, "Change Photo").click();
  const photo = sharp({ create: { width: 64, height: 64, channels: 3, background: "green" } });
  const buffer = await photo.png().toBuffer();
  await (await chooser).setFiles({ name: "me.png", mimeType: "image/png", buffer });
}

test("a new display name reaches friends; a save without an answer is found out, not guessed", async () => {
  const [ann, ben] = await Promise.all(
    ["Ann Lee", "Ben Ode"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  if (!ann || !ben) throw new Error("Nobody registered");
  await ben.befriend(ann);
  const [phone, other] = [await app.openPhone(), await app.openPhone()];
  for (const [own, name] of [
    [phone, "Ann Lee"],
    [other, "Ben Ode"],
  ] as const) {
    await enterServer(own);
    await signIn(own, name);
    await untilSignedIn(own);
  }

  await openSettings(phone, /^Edit Profile/);
  const { page } = phone;
  const name = page.getByLabel("Display name", { exact: true });
  await expect.poll(() => name.isEditable()).toBe(true);
  await page.route("**/v1/account/profile", async (route) => {
    if (route.request().method() !== "POST") return route.continue();
    await route.fetch();
    await route.abort();
  });
  await name.fill("Anna Lee");
  await button(phone, "Save").click();
  await page.getByText(/^The last result is unconfirmed/).waitFor();
  expect(await name.isEditable()).toBe(false);
  await page.unroute("**/v1/account/profile");
  await button(phone, "Reload").click();
  await page.getByRole("heading", { name: "Anna Lee" }).waitFor();
  await expect.poll(() => name.isEditable()).toBe(true);

  const chooser = page.waitForEvent("filechooser");
  await button(phone, "Change Photo").click();
  const buffer = Buffer.from("\x89PNG\r\n\x1a\n and nothing else", "latin1");
  await (await chooser).setFiles({ name: "damaged.png", mimeType: "image/png", buffer });
  await page.getByText(/^Choose a valid supported image/).waitFor();
  await expect.poll(() => name.isEditable()).toBe(true);

  await button(other, /^Anna Lee, /).waitFor();
  await Promise.all([ann.leave(), ben.leave()]);
});

test("a new photo does not say that a name is saved which was only typed", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Eva Lund");
  await openSettings(phone, /^Edit Profile/);
  const name = page.getByLabel("Display name", { exact: true });
  await expect.poll(() => name.isEditable()).toBe(true);
  await name.fill("Eva Berg");
  await choosePhoto(phone);
  await button(phone, "Remove Photo").waitFor();
  expect(await page.getByText("Saved.").count()).toBe(0);
  await button(phone, "Save").click();
  await page.getByText("Saved.").waitFor();
});

test("a changed password holds, and other sign-ins end", async () => {
  const phone = await app.openPhone();
  await registerAccount(phone, "Cat Moor");
  await openSettings(phone, /^Privacy & Security/, /^Change Password/);
  const { page } = phone;
  await page.getByLabel("Current Password").fill(PASSWORD);
  await page.getByLabel("New Password", { exact: true }).fill("another horse");
  await page.getByLabel("Confirm New Password").fill("another house");
  await page.getByText("The new passwords do not match.").last().waitFor();
  await page.getByLabel("Confirm New Password").fill("another horse");
  await button(phone, "Change Password").click();
  await page.getByText(/^Password changed\./).waitFor();
  expect(await page.getByLabel("Current Password").inputValue()).toBe("");

  await button(phone, "Back").click();
  await button(phone, "Back").click();
  await signOut(phone);
  await enterServer(phone);
  await signIn(phone, "Cat Moor", "another horse");
  await untilSignedIn(phone);
});

test("of 95 sign-ins each can be found, and one ended", async () => {
  const { origin } = app.server;
  const displayName = "Dan Wood";
  const phone = await app.openPhone();
  await registerAccount(phone, displayName);
  const others: ApiClient[] = [];
  while (others.length < 94) {
    const api = createApiClient({ serverOrigin: origin, allowInsecureHttp: true, fetch });
    await api.discover();
    await api.login({ username: displayName, password: PASSWORD });
    others.push(api);
  }

  await openSettings(phone, /^Devices/);
  const { page } = phone;
  const rows = page.getByRole("button", { name: /Signed in/ });
  await rows.first().waitFor();
  await expect
    .poll(
      async () => {
        await page.mouse.move(200, 600);
        await page.mouse.wheel(0, 4000);
        return rows.count();
      },
      { timeout: 20_000 },
    )
    .toBe(94);
  expect(await page.getByText(/This Device/).count()).toBe(1);

  await rows.last().click();
  const question = page.getByRole("dialog");
  await question.getByText(/Signed in/).waitFor();
  await question.getByRole("button", { name: "Terminate Session" }).click();
  await page.getByText("Account session terminated.").waitFor();
  const alive = await Promise.all(
    others.map((api) =>
      api.me().then(
        () => true,
        () => false,
      ),
    ),
  );
  expect(alive.filter((isAlive) => !isAlive)).toHaveLength(1);

  // Those that have gone by themselves meanwhile leave nothing in doubt.
  await Promise.all(others.map((api) => api.logout().catch(() => undefined)));
  await rows.first().click();
  await page.getByRole("dialog").getByRole("button", { name: "Terminate Session" }).click();
  await page.getByText(/^This session was not found/).waitFor();
  await expect.poll(() => rows.count()).toBe(0);
});

test("what is changed in the account holds although its page is left at once", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Eva Wood");
  const api = createApiClient({
    serverOrigin: app.server.origin,
    allowInsecureHttp: true,
    fetch,
  });
  await api.discover();
  await api.login({ username: "Eva Wood", password: PASSWORD });
  const leave = () => button(phone, "Back").last().click();

  await openSettings(phone, /^Edit Profile/);
  const name = page.getByLabel("Display name", { exact: true });
  await expect.poll(() => name.isEditable()).toBe(true);
  await page.route(/\/v1\//, async (route) => {
    await new Promise((sent) => setTimeout(sent, 2000));
    await route.continue();
  });
  await name.fill("Eva Tree");
  await button(phone, "Save").click();
  await leave();
  await button(phone, /^Eva Tree/).waitFor();

  // The first one gets nowhere, and ends with the second.
  await page.route("**/v1/account/avatar", () => undefined, { times: 1 });
  const ended = page.waitForEvent("requestfailed", (request) => request.url().endsWith("/avatar"));
  for (let photo = 1; photo <= 2; photo += 1) {
    await openSettings(phone, /^Edit Profile/);
    await expect.poll(() => name.isEditable()).toBe(true);
    const sent = page.waitForRequest("**/v1/account/avatar");
    await choosePhoto(phone);
    await sent;
    await leave();
  }
  await ended;
  await button(phone, /^Eva Tree/)
    .locator("img")
    .waitFor();

  await openSettings(phone, /^Devices/, /Signed in/);
  await page.getByRole("dialog").getByRole("button", { name: "Terminate Session" }).click();
  await leave();
  // The line breaks as well.
  await page.context().setOffline(true);
  await page.waitForTimeout(2500);
  await page.context().setOffline(false);
  await expect.poll(() => api.me().catch(() => "ended")).toBe("ended");

  await openSettings(phone, /^Privacy & Security/, /^Change Password/);
  const current = page.getByLabel("Current Password");
  await current.fill(PASSWORD);
  await page.getByLabel("New Password", { exact: true }).fill("another horse");
  await page.getByLabel("Confirm New Password").fill("another horse");
  const answered = page.waitForResponse("**/v1/account/password*");
  await button(phone, "Change Password").click();
  await leave();
  await answered;
  await api.login({ username: "Eva Tree", password: "another horse" });
  await button(phone, /^Change Password/).click();
  await expect.poll(() => current.isEditable()).toBe(true);
});
