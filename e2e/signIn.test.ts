import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { describe, expect, test } from "vitest";
import { seriousFaults } from "./accessibility";
import { screenshot, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, openChat, send } from "./chatSteps";
import { addKeyboard } from "./keyboard";
import { sendPicture } from "./mediaMessages";
import { withSilence } from "./silence";
import {
  enterServer,
  fillRegistration,
  PASSWORD,
  registerAccount,
  signIn,
  signOut,
  startAnew,
  untilSignedIn,
} from "./steps";
import { storedTexts } from "./storedTexts";

const app = withApp();

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const password = (page: Page) => page.getByLabel("Password", { exact: true });

test("after a restart one press signs in; no secret lies readable in the browser", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const tokens: string[] = [];
  page.on("response", async (response) => {
    if (!/\/v1\/auth\/(login|register)$/.test(response.url())) return;
    const { accessToken, im } = await response.json();
    tokens.push(accessToken, im.token);
  });
  await registerAccount(phone, "Ann");
  await signOut(phone);
  await enterServer(phone);
  await page.getByRole("switch", { name: "Remember password" }).click();
  await signIn(phone, "Ann");
  await untilSignedIn(phone);

  await startAnew(phone);
  await page.getByRole("button", { name: /^Fill server address/ }).click();
  await enterServer(phone);
  await expect.poll(() => password(page).inputValue()).toBe(PASSWORD);
  await button(page, "Sign in").click();
  await untilSignedIn(phone);

  const stored = await storedTexts(page);
  expect(stored).toContain("recent-servers-v1.json");
  expect(tokens.length).toBeGreaterThanOrEqual(6);
  for (const secret of [PASSWORD, ...tokens]) expect(stored).not.toContain(secret);
  expect(phone.errors).toEqual([]);
});

test("no message lies readable in the browser, sent or not", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const { origin } = app.server;
  const people = await Promise.all(
    ["Eva", "Flo"].map((name) => Correspondent.register(origin, name)),
  );
  const [eva, flo] = people as [Correspondent, Correspondent];
  await eva.befriend(flo);
  await flo.write(eva, "A word from Flo");
  const silence = await withSilence(page);
  await enterServer(phone);
  await signIn(phone, "Eva");
  await openChat(page, "Flo");
  await bubble(page, "A word from Flo").waitFor();
  await send(page, "An answer to Flo");
  silence(true);
  await send(page, "Kept for later");
  await bubble(page, "Kept for later").waitFor();
  await expect.poll(() => storedTexts(page)).toContain("openim.");

  const stored = await storedTexts(page);
  for (const text of ["A word from Flo", "An answer", "Kept for later"]) {
    expect(stored).not.toContain(text);
  }
  for (const person of people) await person.leave();
});

describe("what is wrong is said, and what was typed stays", () => {
  test("a wrong password, a name that is taken, a server that is away", async () => {
    const phone = await app.openPhone();
    const { page } = phone;
    await registerAccount(phone, "Ben");
    await signOut(phone);
    await enterServer(phone);
    await signIn(phone, "Ben", "wrong horse");
    await page.getByText("The username or password is incorrect.").waitFor();
    expect(await password(page).inputValue()).toBe("wrong horse");

    await button(page, "Create an account on this server").click();
    await fillRegistration(phone, "Ben");
    await button(page, "Register and sign in").click();
    await page.getByText(/already in use/).waitFor();
    expect(await page.getByLabel("Display name", { exact: true }).inputValue()).toBe("Ben");

    await page.context().setOffline(true);
    await button(page, "Register and sign in").click();
    await page.getByText(/^Unable to connect/).waitFor();
    expect(await password(page).inputValue()).toBe(PASSWORD);
  });

  test("a closed registration", async () => {
    const { page } = await app.openPhone();
    await changeInstance(page, { registration: "closed" });
    await button(page, "Continue").click();
    await page.getByText("Registration is closed on this server.").waitFor();
    expect(await button(page, "Create an account on this server").count()).toBe(0);
  });

  test("an address that leads nowhere", async () => {
    const { page } = await app.openPhone();
    await page.getByLabel("Server Address").fill("http://localhost:1");
    await button(page, "Continue").click();
    await page.getByText(/^Unable to connect/).waitFor();
    expect(await page.getByLabel("Server Address").inputValue()).toBe("http://localhost:1");
  });
});

test("without room in the browser everything works until the page is closed, and the person is told", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const browser = await page.context().newCDPSession(page);
  const { origin } = app.server;
  await browser.send("Storage.overrideQuotaForOrigin", { origin, quotaSize: 10 });
  await page.reload();
  await enterServer(phone);
  await page.getByText(/^Storage is full/).waitFor();
  await page.goBack();
  await registerAccount(phone, "Lia");
  expect(phone.errors).toEqual([]);
});

test("signing out says so until the server has been told", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Jo");
  let answer = () => {};
  await page.route("**/v1/auth/logout", (route) => {
    answer = () => void route.continue();
  });
  const signedOut = signOut(phone);
  await page.getByText("Signing out…").waitFor();
  await page.waitForTimeout(300);
  expect(await password(page).count()).toBe(0);
  answer();
  await signedOut;
});

test("a known address that has become another server is entered only after a question", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  // The browser's own back button leads one screen back, not out of the app.
  await page.goBack();
  await changeInstance(page, { instanceId: "00000000-0000-4000-8000-000000000001", name: "Other" });
  await button(page, "Continue").click();
  await page.getByText("Server Identity Changed").waitFor();
  expect(await seriousFaults(page)).toEqual([]);
  await page.keyboard.press("Escape");
  await button(page, "Continue").click();
  await button(page, "Connect to This New Server").click();
  await page.getByRole("heading", { name: "Other" }).waitFor();
});

test("the browser's back button goes on leading through the app where nothing lies before it", async () => {
  const { page: opener } = await app.openPhone();
  const [page] = await Promise.all([
    opener.waitForEvent("popup"),
    opener.evaluate(() => void window.open(location.href)),
  ]);
  await registerAccount({ page, errors: [] }, "Ida");
  await page.goBack();
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Appearance/ }).click();
  const title = page.getByRole("heading", { name: /^Appearance/ });
  await title.waitFor();
  await page.goBack();
  await title.waitFor({ state: "detached" });
  await page.goBack();
  await page.getByRole("tab", { name: /^Chats/, selected: true }).waitFor();
});

test("the keyboard covers neither what is typed nor the buttons below it", async () => {
  const phone = await app.openPhone({ viewport: { width: 390, height: 640 } });
  const { page } = phone;
  await registerAccount(phone, "Kit Low");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Privacy & Security/ }).click();
  await page.getByRole("button", { name: /^Change Password/ }).click();
  await addKeyboard(page);
  const foot = async (of: Locator) => {
    const box = await of.boundingBox();
    return box ? box.y + box.height : 0;
  };

  const field = page.getByLabel("New Password", { exact: true });
  await field.focus();
  await expect.poll(() => foot(field)).toBeLessThan(640 - 300);
  const button = page.getByRole("button", { name: "Change Password", exact: true });
  await button.scrollIntoViewIfNeeded();
  expect(await foot(button)).toBeLessThan(640 - 300);
});

test("the page for a new account begins at its top, and says what is still missing", async () => {
  const phone = await app.openPhone({ viewport: { width: 360, height: 560 } });
  const { page } = phone;
  await enterServer(phone);
  await page.getByLabel("Display name or username").fill("Ann Lee");
  await page.getByRole("button", { name: "Create an account on this server" }).click();
  const rule = page.locator("#root").getByText("3–32 letters, numbers or underscores");
  await rule.waitFor();
  const username = page.getByLabel("Username", { exact: true });
  const heading = page.getByRole("heading", { name: "Create account" });
  const top = async (of: Locator) => (await of.boundingBox())?.y ?? 0;
  expect(await top(username)).toBeGreaterThan(await top(heading));
  await username.fill("ann_lee");
  await rule.waitFor({ state: "detached" });
  await password(page).fill("horse");
  // A screen reader says it.
  await page.locator("body > [aria-live]").getByText("8–128 characters").waitFor();
});

test("everything works by keyboard", async () => {
  const { page } = await app.openPhone({ hasTouch: false, isMobile: false });
  const reach = async (name: string) => {
    for (let step = 0; step < 20; step += 1) {
      const focused = await page.evaluate(() => {
        const element = document.activeElement;
        return element?.getAttribute("aria-label") ?? element?.textContent;
      });
      if (focused === name) return;
      await page.keyboard.press("Tab");
    }
    throw new Error(`Never reached: ${name}`);
  };
  await button(page, "Continue").waitFor();
  await reach("Continue");
  await page.keyboard.press("Enter");
  await password(page).waitFor();
  await reach("Display name or username");
  await page.keyboard.type("kim");
  await reach("Password");
  await page.keyboard.type("wrong horse");
  await page.keyboard.press("Enter");
  await page.getByText("The username or password is incorrect.").waitFor();
  // It can be corrected at once.
  await page.keyboard.type("!");
  expect(await password(page).inputValue()).toBe("wrong horse!");
  await reach("Remember password");
  await page.keyboard.press("Space");
  await expect
    .poll(() => page.getByRole("switch", { name: "Remember account" }).getAttribute("aria-checked"))
    .toBe("true");
  await reach("Create an account on this server");
  await page.keyboard.press("Enter");
  await reach("Username");
  await page.keyboard.type("kim");
  await reach("Display name");
  await page.keyboard.type("Kim");
  await reach("Password");
  await page.keyboard.type(PASSWORD);
  await page.keyboard.press("Enter");
  await untilSignedIn({ page, errors: [] });
});

test("the switch of the first screen answers a tap, the space bar and the enter key", async () => {
  const { page } = await app.openPhone();
  const local = page.getByRole("switch", { name: /^Allow local HTTP/ });
  const isOn = expect.poll(() => local.isChecked());
  await isOn.toBe(true);
  await local.tap();
  await isOn.toBe(false);
  await local.focus();
  await page.keyboard.press("Space");
  await isOn.toBe(true);
  await page.keyboard.press("Enter");
  await isOn.toBe(false);
  expect(await local.evaluate((node) => node === document.activeElement)).toBe(true);
});

describe("the screens", () => {
  const looks = [
    { name: "light", colorScheme: "light", locale: "en-US", width: 390, height: 844 },
    { name: "dark", colorScheme: "dark", locale: "zh-CN", width: 390, height: 844 },
    { name: "arabic", colorScheme: "light", locale: "ar", width: 390, height: 844 },
    { name: "wide", colorScheme: "light", locale: "de", width: 1280, height: 800 },
    { name: "wide arabic", colorScheme: "dark", locale: "ar", width: 1280, height: 800 },
  ] as const;

  test.each(looks)("have no serious fault: $name", async ({ name, width, height, ...look }) => {
    const { page, errors } = await app.openPhone({ viewport: { width, height }, ...look });
    const check = async (screen: string) => {
      await screenshot(page, `${screen} ${name}`);
      expect(await seriousFaults(page), screen).toEqual([]);
    };
    // Found by their places: each look has its own language.
    const buttons = page.getByRole("button");
    await buttons.first().waitFor();
    await check("server picker");
    await buttons.first().click();
    await page.locator("input[type=password]").waitFor();
    await check("sign in");
    await buttons.nth(2).click();
    await page.locator("input[autocomplete=new-password]").waitFor();
    await check("register");
    await buttons.nth(3).click();
    await page.getByRole("dialog").waitFor();
    await page.waitForTimeout(500);
    await check("rules");
    expect(errors).toEqual([]);
  });
});

/** The server answers as always, but says something else about itself. */
async function changeInstance(page: Page, change: Record<string, unknown>): Promise<void> {
  await page.route("**/v1/instance", async (route) => {
    const response = await route.fetch();
    const json = { ...(await response.json()), ...change };
    const { instanceId } = json;
    await route.fulfill({
      response,
      json,
      headers: { ...response.headers(), "x-velmar-instance-id": instanceId },
    });
  });
}

test("pictures of chats go with the sign-in, whoever ends it", async () => {
  const [ada, bob] = await Promise.all(
    ["Ada Moss", "Bob Moss"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  if (!ada || !bob) throw new Error("Nobody there");
  await bob.befriend(ada);
  const square = { width: 100, height: 100, channels: 3, background: "#3a7" } as const;
  await sendPicture(bob, ada, await sharp({ create: square }).jpeg().toBuffer());
  const phone = await app.openPhone();
  const { page } = phone;
  const pictures = expect.poll(async () => (await storedTexts(page)).includes("chat-previews-v1/"));

  await enterServer(phone);
  await signIn(phone, ada.name);
  await openChat(page, bob.name);
  await pictures.toBe(true);
  const { items } = await ada.api.listDevices({ limit: 20 });
  const others = items.filter(({ current }) => !current);
  await Promise.all(others.map(({ id }) => ada.api.revokeDevice(id)));
  await page.getByLabel("Password", { exact: true }).waitFor();
  await pictures.toBe(false);

  // Nobody signed out: the chat is open again.
  await signIn(phone, ada.name);
  await pictures.toBe(true);
  await startAnew(phone);
  await pictures.toBe(false);
});
