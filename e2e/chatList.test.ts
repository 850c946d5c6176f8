import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { seriousFaults } from "./accessibility";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble } from "./chatSteps";
import { settled } from "./settled";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, startAnew, untilSignedIn } from "./steps";
import { swipe, swipeFrom } from "./swipe";

const app = withApp();
let people: Correspondent[] = [];
let own: Correspondent;

beforeEach(async ({ task }) => {
  own = await join(`Me ${task.id.slice(-8)}`);
});
afterEach(async () => {
  for (const person of people) await person.leave();
  people = [];
});

async function join(name: string): Promise<Correspondent> {
  const person = await Correspondent.register(app.server.origin, name);
  people.push(person);
  return person;
}

/** Friends who have each written once, the first one first. */
async function friends(...names: string[]): Promise<Correspondent[]> {
  const joined: Correspondent[] = [];
  for (const name of names) {
    const friend = await join(name);
    await friend.befriend(own);
    await friend.write(own, `Hello from ${name}`);
    joined.push(friend);
  }
  return joined;
}

async function open(phone: Phone): Promise<Page> {
  await enterServer(phone);
  await signIn(phone, own.name);
  await untilSignedIn(phone);
  return phone.page;
}

const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });
const row = (page: Page, name: string) => button(page, new RegExp(`^${name}, \\d+ unread`));
const tab = (page: Page, name: string) => page.getByRole("tab", { name });
/** The rows in the order in which they are read out and reached by keyboard. */
const rows = (page: Page) =>
  page
    .getByRole("button", { name: /, \d+ unread/ })
    .evaluateAll((found) => found.map((element) => element.getAttribute("aria-label") ?? ""));

test("another filter shows its rows from the first one on", async () => {
  await friends(...Array.from({ length: 14 }, (_, index) => `Person ${index + 10}`));
  const page = await open(await app.openPhone());
  const newest = row(page, "Person 23");
  const top = async () => (await newest.boundingBox())?.y;
  await newest.waitFor();
  const place = await top();
  await newest.hover();
  await page.mouse.wheel(0, 300);
  await expect.poll(top).toBeLessThan((place ?? 0) - 200);
  await tab(page, "Unread").click();
  await expect.poll(top).toBe(place);
});

test("a chat that comes into a long list can be swiped and right-clicked at once", async () => {
  await friends(...Array.from({ length: 14 }, (_, index) => `Known ${index + 10}`));
  const page = await open(await app.openPhone());
  await swipe(page, row(page, "Known 23"), -150);
  await button(page, "Pin").click();
  await button(page, "Known 23, 1 unread, pinned").waitFor();

  await friends("New one");
  await swipe(page, row(page, "New one"), -150);
  await button(page, "Pin").click();
  await button(page, "New one, 1 unread, pinned").waitFor();

  await friends("Newer one");
  await row(page, "Newer one").click({ button: "right" });
  await button(page, "Delete chat").waitFor();
});

test("by keyboard, chats and messages come from top to bottom, and back leads to where one was", async () => {
  const names = Array.from({ length: 20 }, (_, index) => `Pal ${index + 10}`).reverse();
  const joined = await friends(...names);
  const writer = joined[12] as Correspondent;
  for (let count = 10; count < 50; count += 1) await writer.write(own, `Line ${count}`);
  const page = await open(await app.openPhone({ isMobile: false, hasTouch: false }));
  const focused = () => page.evaluate("document.activeElement.getAttribute('aria-label')");
  /** The whole of what has the focus lies open, not under the bar with the tabs. */
  const isCovered = () =>
    page.evaluate(() => {
      const { activeElement } = document;
      const { x, y, height } = activeElement?.getBoundingClientRect() ?? new DOMRect();
      return [y + 2, y + height - 2].some(
        (at) => !activeElement?.contains(document.elementFromPoint(x + 100, at)),
      );
    });
  await row(page, writer.name).click({ button: "right" });
  await button(page, "Delete chat").waitFor();
  await page.keyboard.press("Escape");
  await button(page, "Delete chat").waitFor({ state: "detached" });
  const others = names.toReversed().filter((name) => name !== writer.name);
  const expected = [writer.name, ...others];
  await row(page, writer.name).focus();
  for (const name of expected.slice(1)) {
    await page.keyboard.press("Tab");
    expect(await focused()).toBe(`${name}, 1 unread`);
    expect(await isCovered()).toBe(false);
  }

  await row(page, "Pal 20").focus();
  await page.keyboard.press("Enter");
  await page.getByLabel("Message", { exact: true }).fill("Hello");
  await page.keyboard.press("Enter");
  await page.getByRole("group", { name: "You: Hello" }).waitFor();
  // The first one leaves the field.
  for (const _step of [1, 2]) await page.keyboard.press("Escape");
  // It has moved up.
  await expect.poll(focused).toBe("Pal 20, 0 unread");
  await page.keyboard.press("Tab");
  expect(await focused()).toBe(`${writer.name}, 41 unread`);

  await page.keyboard.press("Enter");
  const lines = page.getByRole("group", { name: /: Line \d+$/ });
  await lines.last().waitFor();
  const labels = () =>
    lines.evaluateAll((found) => found.map((line) => line.getAttribute("aria-label") ?? ""));
  await expect.poll(async () => (await labels()).at(-1)).toContain("Line 49");
  await lines.last().hover();
  await page.mouse.wheel(0, -500);
  const read = await settled(labels);
  expect(read.length).toBeGreaterThan(12);
  expect(read).toEqual(read.toSorted());
});

test("a size that a row tells after the list has become shorter harms nothing", async () => {
  await friends(...Array.from({ length: 14 }, (_, index) => `Size ${index + 10}`));
  const phone = await app.openPhone();
  const page = await open(phone);
  await row(page, "Size 23").click();
  await bubble(page, "Hello from Size 23").waitFor();
  await page.goBack();
  await button(page, "Size 23, 0 unread").waitFor();
  const filter = await tab(page, "Unread").elementHandle();
  // The list hears of the size a moment after this observer.
  await row(page, "Size 10").evaluate(
    (cell, shorter) =>
      new Promise<void>((done) => {
        let calls = 0;
        new ResizeObserver(() => {
          calls += 1;
          if (calls === 1) cell.style.minHeight = "120px";
          if (calls !== 2) return;
          (shorter as HTMLElement).click();
          done();
        }).observe(cell);
      }),
    filter,
  );
  await expect.poll(() => row(page, "Size 23").count()).toBe(0);
  expect(phone.errors.filter((error) => !error.includes("404"))).toEqual([]);
});

test("the list stays where it is while messages arrive", async () => {
  const names = Array.from(
    { length: 12 },
    (_, index) => `Friend ${String(index).padStart(2, "0")}`,
  );
  const [first, second] = await friends(...names);
  const page = await open(await app.openPhone());
  await row(page, "Friend 11").waitFor();

  await swipe(page, row(page, "Friend 09"), -150);
  await first?.write(own, "Are you there?");
  await button(page, "Friend 00, 2 unread").waitFor();
  expect((await rows(page))[0]).toBe("Friend 00, 2 unread");
  expect(await button(page, "Pin").isVisible()).toBe(true);

  // Moving the list closes the row; what arrives then moves nothing.
  await row(page, "Friend 08").hover();
  await page.mouse.wheel(0, 300);
  await expect.poll(() => button(page, "Pin").count()).toBe(0);
  const place = async () => (await row(page, "Friend 05").boundingBox())?.y;
  const before = await settled(place);
  await first?.write(own, "Hello?");
  await button(page, "Friend 00, 3 unread").waitFor({ state: "attached" });
  expect(await place()).toBe(before);

  const search = page.getByLabel("Search Chats");
  await search.fill("friend 01");
  await expect.poll(() => rows(page)).toEqual(["Friend 01, 1 unread"]);
  await second?.write(own, "A second one");
  await expect.poll(() => rows(page)).toEqual(["Friend 01, 2 unread"]);
  expect(await search.inputValue()).toBe("friend 01");
});

test("what is done with chats is there after a restart", async () => {
  await friends("Ben", "Cem", "Dora", "Eve");
  const phone = await app.openPhone();
  const page = await open(phone);
  await row(page, "Ben").waitFor();

  await swipe(page, row(page, "Ben"), -150);
  await button(page, "Pin").click();
  await button(page, "Ben, 1 unread, pinned").waitFor();
  await swipe(page, row(page, "Cem"), -150);
  await button(page, "Mute").click();
  await button(page, "Cem, 1 unread, muted").waitFor();
  await swipe(page, row(page, "Dora"), -150);
  await button(page, "Delete chat").click();
  await page.getByText("Delete the chat with “Dora”").waitFor();
  await button(page, "Delete").click();
  await expect.poll(() => row(page, "Dora").count()).toBe(0);

  await button(page, "Chat menu").click();
  await page.getByRole("menuitem", { name: "Select chats" }).click();
  await row(page, "Ben").click();
  await row(page, "Eve").click();
  await button(page, "Mark as Read").click();
  await page.getByText("2 chats marked as read.").waitFor();
  const expected = ["Ben, 0 unread, pinned", "Eve, 0 unread", "Cem, 1 unread, muted"];
  await expect.poll(() => rows(page)).toEqual(expected);

  await tab(page, "Contacts").click();
  await page.getByRole("button", { name: "Eve" }).click();
  await page.getByText("Private Name").click();
  await page.getByRole("textbox", { name: "Private name" }).fill("Neighbour");
  await button(page, "Save").click();
  await page.getByText("Saved", { exact: true }).waitFor();

  await startAnew(phone);
  await open(phone);
  expected[1] = "Neighbour, 0 unread";
  await expect.poll(() => rows(page)).toEqual(expected);
});

test("all chosen chats are read and deleted, also when she goes elsewhere and the line breaks", async () => {
  const names = ["Ida", "Jan", "Lea"];
  const [ida, , lea] = await friends(...names);
  const phone = await app.openPhone();
  await withSlowLine(phone.page, 600);
  const page = await open(phone);
  await row(page, "Ida").waitFor();
  await button(page, "Chat menu").click();
  await page.getByRole("menuitem", { name: "Read all" }).click();
  expect(await row(page, "Ida").isEnabled()).toBe(true);
  await row(page, "Ida").click();
  await settled(() => page.getByLabel("Message", { exact: true }).boundingBox());
  await page.goBack();
  const read = names.toReversed().map((name) => `${name}, 0 unread`);
  await expect.poll(() => rows(page)).toEqual(read);

  await button(page, "Chat menu").click();
  await page.getByRole("menuitem", { name: "Select chats" }).click();
  // Whoever writes now moves no chat away from under the finger.
  await ida?.write(own, "Look");
  const seen = ["Lea, 0 unread", "Jan, 0 unread", "Ida, 1 unread"];
  await expect.poll(() => rows(page)).toEqual(seen.map((label) => `${label}, not selected`));
  for (const name of names) await row(page, name).click();
  await button(page, "Delete").click();
  await ida?.write(own, "One more thing");
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await tab(page, "Contacts").click();
  await page.context().setOffline(true);
  // What is quoted has to be looked up before the list shows an answer.
  await lea?.answer(own, "And another");
  await tab(page, "Chats").click();
  await page.getByRole("heading", { name: "Waiting for network…" }).waitFor();
  await page.context().setOffline(false);
  // Nobody has seen that yet.
  const unseen = ["Lea, 1 unread, selected", "Ida, 2 unread, selected"];
  await expect.poll(() => rows(page)).toEqual(unseen);
});

test("another device's change of a folder is a choice, not a loss", async () => {
  const [fay, gus] = await friends("Fay", "Gus");
  const folder = { id: crypto.randomUUID(), name: "Work", targets: [] };
  const save = (name: string, expectedRevision: number) =>
    own.api.updateChatOrganization({
      requestId: crypto.randomUUID(),
      expectedRevision,
      change: {
        type: "save-folder",
        folder: { ...folder, name, targets: [{ kind: "user", id: fay?.id ?? "" }] },
      },
    });
  await save("Work", 0);
  const page = await open(await app.openPhone());
  await button(page, "Work, 1 chat, 1 unread").click();
  await expect.poll(() => rows(page)).toEqual(["Fay, 1 unread"]);
  await button(page, "Edit Folder").click();
  const name = page.getByLabel("Folder Name");
  await name.fill("Off");
  // Something else has changed when she comes back from another window.
  await own.api.updateChatOrganization({
    requestId: crypto.randomUUID(),
    expectedRevision: 1,
    change: { type: "set-note", target: { kind: "user", id: gus?.id ?? "" }, label: "Gustav" },
  });
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await page.keyboard.type("ice", { delay: 300 });

  await save("Job", 2);
  await button(page, "Save").click();
  await page.getByText("Server version: “Job”, 1 chat.").waitFor();
  expect(await name.inputValue()).toBe("Office");
  expect(await seriousFaults(page)).toEqual([]);
  await button(page, "Keep My Changes").click();
  await button(page, "Save").click();
  await page.getByText("Saved", { exact: true }).waitFor();
  expect((await own.api.getChatOrganization()).folders).toMatchObject([{ name: "Office" }]);
});

test("a group that was left counts in no folder, and a draft that nobody edited follows the server", async () => {
  const kim = await join("Kim");
  await kim.befriend(own);
  await kim.write(own, "Hello");
  const groupInfo = { groupID: "9000000002", groupName: "Choir", groupType: 2, ex: "" };
  const { groupID } = await kim.im.createGroup({ memberUserIDs: [own.id], groupInfo });
  const save = (name: string, expectedRevision: number) =>
    own.api.updateChatOrganization({
      requestId: crypto.randomUUID(),
      expectedRevision,
      change: {
        type: "save-folder",
        folder: {
          id: "11111111-1111-4111-8111-111111111111",
          name,
          targets: [
            { kind: "user", id: kim.id },
            { kind: "group", id: groupID },
          ],
        },
      },
    });
  await save("Music", 0);
  const page = await open(await app.openPhone());
  await button(page, "Music, 2 chats, 1 unread").waitFor();
  await own.im.quitGroup(groupID);
  await button(page, "Music, 1 chat, 1 unread").click();
  await button(page, "Edit Folder").click();
  const name = page.getByLabel("Folder Name");
  await expect.poll(() => name.inputValue()).toBe("Music");
  expect(await button(page, "Remove").count()).toBe(1);
  await save("Songs", 1);
  // Read again when the person comes back to the app.
  const lookAgain = async () => {
    await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
    return name.inputValue();
  };
  await expect.poll(lookAgain, { timeout: 12_000 }).toBe("Songs");
  expect(await page.getByText(/^Settings changed/).count()).toBe(0);
  await button(page, "Back").click();
  // The page still slides away.
  await row(page, "Kim").dispatchEvent("contextmenu");
  // A cleared chat is found among the contacts, until somebody writes in it again.
  await button(page, "Delete chat").click();
  await button(page, "Delete").click();
  await row(page, "Kim").waitFor({ state: "detached" });
  await tab(page, "All").click();
  await button(page, "Songs, 0 chats, 0 unread").waitFor();
  await kim.write(own, "Hello again");
  await button(page, "Songs, 1 chat, 1 unread").waitFor();
});

test("back, edge swipe and tabs lead where a phone leads", async () => {
  const [hal] = await friends("Hal");
  for (let count = 1; count <= 30; count += 1) await hal?.write(own, `Wave ${count}`);
  const phone = await app.openPhone();
  const page = await open(phone);
  const composer = page.getByPlaceholder("Type a message");

  await row(page, "Hal").click();
  await page.getByRole("group", { name: "Wave 30" }).waitFor();
  await swipeFrom(page, { x: 120, y: 300 }, 200);
  expect(await composer.isVisible()).toBe(true);
  await swipeFrom(page, { x: 12, y: 300 }, 200);
  await expect.poll(() => composer.count()).toBe(0);

  await row(page, "Hal").click();
  await composer.waitFor();
  await page.goBack();
  await expect.poll(() => composer.count()).toBe(0);

  const search = page.getByLabel("Search Chats");
  await search.fill("hal");
  await page.goBack();
  await expect.poll(() => search.inputValue()).toBe("");

  await tab(page, "Settings").click();
  await button(page, /^Appearance/).click();
  await page.getByRole("heading", { name: "Appearance" }).click();
  await swipeFrom(page, { x: 12, y: 500 }, 200);
  await button(page, "Log Out").click({ trial: true });

  await tab(page, "Contacts").click();
  await page.getByText("Friend Requests").waitFor();
  await page.goBack();
  await expect.poll(() => tab(page, "Chats").getAttribute("aria-selected")).toBe("true");

  // What scrolls sideways keeps such a finger.
  await page.setViewportSize({ width: 260, height: 844 });
  const left = async () => (await tab(page, "Unread").boundingBox())?.x ?? 0;
  const before = await settled(left);
  await swipe(page, tab(page, "Unread"), -80);
  await expect.poll(left).toBeLessThan(before - 20);
  expect(phone.errors.filter((error) => !error.includes("404"))).toEqual([]);
});
