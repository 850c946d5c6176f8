import type { BrowserContextOptions, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { PLAIN_HOST, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, composer, openChat, putAway } from "./chatSteps";
import { tap, untilShown } from "./notificationSteps";
import { enterServer, signIn, signOut, untilSignedIn } from "./steps";

vi.stubEnv("ALLOWED_HOSTS", PLAIN_HOST);
const app = withApp();
const groupID = "1000000001";
let ann: Correspondent;
let ben: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  await ann.api.changeAccountPreference({ section: "notifications", key: "preview", value: true });
  await ben.write(ann, "Hello");
  const groupInfo = { groupID, groupName: "Boat", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  const message = await ben.im.createTextMessage("When do we leave?");
  await ben.im.sendMessage({ recvID: "", groupID, message });
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));

async function enter(host = "localhost", options: BrowserContextOptions = {}) {
  const phone = await app.openPhone({ permissions: ["notifications"], ...options });
  await phone.page.goto(app.server.origin.replace("localhost", host));
  await enterServer(phone);
  // Until they are known nothing notifies.
  const preferences = phone.page.waitForResponse(/preferences/);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  await preferences;
  return phone;
}

const back = (page: Page) => page.getByRole("button", { name: "Back" }).click();

test.each([
  ["", "localhost", "At ten"],
  [" at an address without encryption", PLAIN_HOST, "At noon"],
])(
  "a page that is loaded again goes on in its chat, with what was being written%s",
  async (_, host, text) => {
    const { page } = await enter(host);
    await openChat(page, "Ben");
    await composer(page).fill("For later");
    await back(page);
    await openChat(page, "Boat");
    await choose(page, "When do we leave?", "Reply");
    await composer(page).pressSequentially(`${text}, @Be`);
    await page.getByRole("button", { name: /^Ben, / }).click();
    await expect.poll(() => composer(page).inputValue()).toBe(`${text}, @Ben `);

    await page.reload();
    await composer(page).waitFor();
    expect(await composer(page).inputValue()).toBe(`${text}, @Ben `);
    await page.getByText("Reply to Ben").waitFor();
    await page.getByLabel("Mentioned members").getByText("@Ben").last().waitFor();

    // It was sent, or is a message that can be sent again: never both, and never lost.
    await page.getByRole("button", { name: "Send message" }).click();
    await page.reload();
    await bubble(page, `${text}, @Ben`).getByText("When do we leave?").waitFor();
    expect(await composer(page).inputValue()).toBe("");

    await back(page);
    await page.reload();
    await page.getByRole("button", { name: /^Boat,/ }).waitFor();
    expect(await composer(page).count()).toBe(0);
    await openChat(page, "Ben");
    expect(await composer(page).inputValue()).toBe("For later");
  },
);

test("nothing else flashes up before the chat, and at a computer one goes on writing at once", async () => {
  const { page } = await enter("localhost", { isMobile: false, hasTouch: false });
  await openChat(page, "Ben");
  await composer(page).fill("Half a te");
  await page.addInitScript(() => {
    const watch = () => {
      const shown = document.elementFromPoint(innerWidth / 2, innerHeight - 40);
      if (shown?.closest("[role=tablist]")) document.title = "The tabs were seen";
      const isEmpty = !document.querySelector("[role=group]");
      if (shown?.closest("textarea") && isEmpty) document.title = "An empty chat was seen";
      requestAnimationFrame(watch);
    };
    watch();
  });
  await page.reload();
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("TEXTAREA");
  await page.keyboard.type("xt");
  expect(await composer(page).inputValue()).toBe("Half a text");
  expect(await page.title()).toBe("Pelio Chat");
  await back(page);
  await expect.poll(() => page.title()).toBe("The tabs were seen");
});

test("a notification that is tapped while the page is loaded again leads to its chat", async () => {
  const { page } = await enter();
  await openChat(page, "Boat");
  await ben.write(ann, "Look here");
  await untilShown(page, ["Ben: Look here"]);
  await page.reload({ waitUntil: "commit" });
  await tap(page, "Look here");
  await bubble(page, "Look here").waitFor();
});

test("whoever signs in next in the same tab finds nothing of it", async () => {
  const phone = await enter();
  const { page } = phone;
  await openChat(page, "Boat");
  await composer(page).fill("Ben is late again");
  await back(page);
  for (const { name } of [ann, ben]) {
    await signOut(phone);
    await enterServer(phone);
    await signIn(phone, name);
    await openChat(page, "Boat");
    expect(await composer(page).inputValue()).toBe("");
    await back(page);
  }
});

test("a sign-in that ends by itself leaves what was being written to whoever signs in again", async () => {
  const phone = await enter();
  const { page } = phone;
  await openChat(page, "Boat");
  await composer(page).fill("I'll bring the o");
  const { items } = await ann.api.listDevices({ limit: 20 });
  const others = items.filter(({ current }) => !current);
  await Promise.all(others.map(({ id }) => ann.api.revokeDevice(id)));
  await page.getByLabel("Password", { exact: true }).waitFor();
  await page.reload();
  await enterServer(phone);
  await signIn(phone, ann.name);
  await composer(page).waitFor();
  expect(await composer(page).inputValue()).toBe("I'll bring the o");
});

test("a chat that is late does not take what is typed elsewhere by then", async () => {
  const { page } = await enter();
  await openChat(page, "Ben");
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    server.onMessage((message) => void released.then(() => socket.send(message)));
  });
  await page.reload();
  const search = page.getByLabel("Search Chats");
  await search.click();
  await page.keyboard.type("Boa");
  release();
  await page.getByRole("button", { name: /^Boat,/ }).waitFor();
  await page.waitForTimeout(1000);
  await page.keyboard.type("t");
  expect(await search.inputValue()).toBe("Boat");
  expect(await composer(page).count()).toBe(0);
});

test("Android may end the whole browser: its tabs go on where they were, without their storage", async () => {
  const phone = await enter("localhost", { userAgent: "(Linux; Android 10; K)" });
  const { page } = phone;
  await openChat(page, "Ben");
  await composer(page).fill("Wait, I'll take a pic");
  // The camera is open.
  await putAway(page, 1000);
  await page.addInitScript(() => sessionStorage.clear());
  await page.reload();
  await composer(page).waitFor();
  expect(await composer(page).inputValue()).toBe("Wait, I'll take a pic");

  await back(page);
  await signOut(phone);
  expect(await page.evaluate(() => Object.keys(history.state.texts ?? {}))).toEqual([]);
  await page.reload();
  await enterServer(phone);
});
