import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, openChat } from "./chatSteps";
import { settled } from "./settled";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();

/** Words of what lies in front that go on in another line, and texts that end in dots or beyond the screen. */
const brokenWords = (page: Page) =>
  page.evaluate(() => {
    const isInFront = (element: Element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      const front = document.elementFromPoint(x + width / 2, y + height / 2);
      return front !== null && (front.contains(element) || element.contains(front));
    };
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const broken: string[] = [];
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      const element = text.parentElement;
      if (!element || !isInFront(element)) continue;
      const { left, right } = element.getBoundingClientRect();
      const isOutside = left < 0 || right > innerWidth;
      if (isOutside || element.scrollWidth > element.clientWidth + 1) broken.push(text.data);
      for (const { index, 0: word } of text.data.matchAll(/\p{L}{3,}/gu)) {
        const range = document.createRange();
        range.setStart(text, index);
        range.setEnd(text, index + word.length);
        const lines = new Set([...range.getClientRects()].map(({ top }) => Math.round(top)));
        if (lines.size > 1) broken.push(word);
      }
    }
    return broken;
  });

test("in a language of long words, at twice the size, no word is broken", async () => {
  const join = (name: string) => Correspondent.register(app.server.origin, name);
  const [own, ann, ben] = await Promise.all([join("Emma"), join("Ann"), join("Ben")]);
  await ann.befriend(own);
  await ben.im.addFriend({ toUserID: own.id, reqMsg: "Wir waren im selben Boot" });
  const phone = await app.openPhone();
  const { page } = phone;
  const press = (name: string | RegExp) => page.getByRole("button", { name }).click();
  await enterServer(phone);
  await signIn(phone, own.name);
  await untilSignedIn(phone);
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await press(/^Language/);
  await press("Deutsch");
  await page.getByRole("heading", { name: "Sprache" }).waitFor();
  await press("Zurück");

  await page.setViewportSize({ width: 195, height: 422 });
  await page.getByRole("tab", { name: /^Kontakte/ }).click();
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await press(/^Freundschaftsanfragen/);
  await page.getByText("Angenommen").waitFor();
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await press("Zurück");
  await press("Ann");
  await press("Mehr");
  await page.getByRole("dialog", { name: "Mehr" }).waitFor();
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await page.keyboard.press("Escape");
  await press(/^Medien/);
  await page.getByRole("tab", { name: "Gruppen" }).waitFor();
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await press("Zurück");
  await press("Zurück");
  await page.getByRole("tab", { name: /^Einstellungen/ }).click();
  await press("Abmelden");
  await page.getByRole("dialog").getByRole("button", { name: "Abbrechen" }).waitFor();
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await page.keyboard.press("Escape");

  await page.setViewportSize({ width: 320, height: 640 });
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await press(/^Benachrichtigungen und Töne/);
  await page.getByRole("switch").first().waitFor();
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await Promise.all([own, ann, ben].map((person) => person.leave()));
});

/** A phone of 360 points with the chat of a friend, who has said hello; a server gives each name once. */
async function openFriendsChat(ownName: string, friendsName: string) {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  const [own, friend] = await Promise.all([register(ownName), register(friendsName)]);
  await own.befriend(friend);
  await friend.write(own, "Hello");
  const phone = await app.openPhone({ viewport: { width: 360, height: 640 } });
  await enterServer(phone);
  await signIn(phone, ownName);
  await untilSignedIn(phone);
  await openChat(phone.page, friendsName);
  return { page: phone.page, leave: () => Promise.all([own.leave(), friend.leave()]) };
}

test("on a phone of ordinary width the bar under selected messages says what its buttons do", async () => {
  const { page, leave } = await openFriendsChat("Cleo", "Dan");
  await choose(page, "Hello", "Select");
  for (const word of ["Delete", "1 selected", "Forward"]) {
    await page.getByText(word, { exact: true }).last().waitFor();
  }
  expect(await settled(() => brokenWords(page))).toEqual([]);
  await leave();
});

test("at twice the text size the rows of menus stay apart and on the screen", async () => {
  const { page, leave } = await openFriendsChat("Eva", "Finn");
  // As a browser does when a phone is set to large texts: the window is no narrower.
  await page.evaluate("document.documentElement.style.textSizeAdjust = '200%'");
  const crowded = (menu: string) =>
    page
      .getByRole("dialog", { name: menu })
      .getByRole("button")
      .filter({ hasText: /./ })
      .evaluateAll((rows) =>
        rows
          .filter(
            (row) =>
              row.scrollHeight > row.clientHeight + 1 ||
              row.getBoundingClientRect().bottom > innerHeight,
          )
          .map(({ textContent }) => textContent),
      );
  await bubble(page, "Hello").click({ button: "right" });
  await page.getByRole("button", { name: "Report message" }).waitFor();
  expect(await settled(() => crowded("Message Actions"))).toEqual([]);
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Chat Info" }).click();
  const action = page.getByText("Search", { exact: true }).last();
  const isCut = () => action.evaluate((text) => text.scrollWidth > text.clientWidth);
  expect(await settled(isCut)).toBe(false);
  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("button", { name: "Block User" }).waitFor();
  expect(await settled(() => crowded("More"))).toEqual([]);
  await leave();
});
