import type { BrowserContextOptions, Locator } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { directConversationID } from "../core/openim/library/conversationIds";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, composer, openChat, send } from "./chatSteps";
import { Finger } from "./finger";
import { addKeyboard } from "./keyboard";
import { settled } from "./settled";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;
let carla: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben, carla] = await Promise.all([register("Ann"), register("Ben"), register("Carla")]);
  await ann.befriend(ben);
  await ann.befriend(carla);
});
afterAll(() => Promise.all([ann, ben, carla].map((person) => person?.leave())));

async function phoneOf({ name }: Correspondent, options?: BrowserContextOptions) {
  const phone = await app.openPhone(options);
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  return phone.page;
}

it("answers, edits and pins are seen on both sides", async () => {
  await ben.write(ann, "Shall we meet on Friday?");
  const [annPage, benPage] = await Promise.all([phoneOf(ann), phoneOf(ben)]);
  await openChat(annPage, "Ben");
  await openChat(benPage, "Ann");

  await choose(annPage, "Shall we meet", "Reply");
  // What is answered may change until the answer goes out.
  await choose(benPage, "Shall we meet", "Edit Message");
  await benPage.getByLabel("Edited message text").fill("Shall we meet on Monday?");
  await benPage.getByRole("button", { name: "Save Changes" }).click();
  await bubble(annPage, "meet on Monday").waitFor();
  await send(annPage, "Yes, at ten");
  await bubble(benPage, "Yes, at ten").getByText("Shall we meet on Monday?").waitFor();

  // The mark that it was read takes taps; holding it is holding the message.
  const mark = bubble(annPage, "Yes, at ten").getByRole("button", { name: /^Read/ });
  await mark.click({ delay: 500 });
  await annPage.getByRole("button", { name: "Edit Message" }).click();
  await annPage.getByLabel("Edited message text").fill("Yes, at eleven");
  await annPage.getByRole("button", { name: "Save Changes" }).click();
  await bubble(benPage, "Yes, at eleven").getByText("edited").waitFor();

  await choose(annPage, "Yes, at eleven", "Pin");
  await annPage.getByRole("radio", { name: "Visible to both" }).click();
  await annPage.getByRole("button", { name: "Pin message" }).click();
  await annPage.getByRole("button", { name: "Pinned Yes, at eleven" }).waitFor();
  await benPage.getByRole("button", { name: "Back" }).click();
  await openChat(benPage, "Ann");
  await benPage.getByRole("button", { name: "Pinned Yes, at eleven" }).waitFor();

  // Nothing of it goes and comes again when another page has covered the chat.
  await benPage.getByText("Online", { exact: true }).waitFor();
  await benPage.getByRole("button", { name: "Chat Info" }).click();
  await benPage.getByText("Friend on this server").waitFor();
  await benPage.waitForTimeout(500);
  await benPage.evaluate(`
    window.missed = 0;
    (function look() {
      const texts = document.body.textContent;
      if (!texts.includes("Pinned") || !texts.includes("Online")) window.missed += 1;
      requestAnimationFrame(look);
    })()
  `);
  await benPage.goBack();
  await composer(benPage).click();
  await benPage.waitForTimeout(500);
  expect(await benPage.evaluate("window.missed")).toBe(0);
});

it("an unpinned message does not come back while another page covers the chat", async () => {
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  await send(page, "Bring the map");
  await choose(page, "Bring the map", "Pin");
  await page.getByRole("button", { name: "Pin message" }).click();
  const bar = page.getByText("Pinned · Only me");
  await bar.waitFor();
  await page.getByRole("button", { name: "All pinned messages" }).click();
  await page.getByRole("button", { name: "Unpin" }).first().click();
  await bar.waitFor({ state: "detached" });
  await page.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "Chat Info" }).click();
  await page.getByText("Friend on this server").waitFor();
  // It would be drawn again once the chat is covered, and seen on the way back.
  await page.waitForTimeout(1000);
  expect(await bar.count()).toBe(0);
});

it("the ticks below a deleted message go on", async () => {
  for (const text of ["Eggs", "Flour", "Sugar"]) await ann.write(ben, text);
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  await choose(page, "Eggs", "Delete");
  await page.getByRole("button", { name: "Delete", exact: true }).last().click();
  await bubble(page, "Eggs").waitFor({ state: "detached" });
  await ben.im.markConversationMessageAsRead(directConversationID(ann.id, ben.id));
  for (const text of ["Flour", "Sugar"]) {
    await bubble(page, text).getByRole("button", { name: /^Read/ }).waitFor({ timeout: 10_000 });
  }
});

it("a pin that failed is told of once", async () => {
  const page = await phoneOf(ann);
  await page.route("**/message-pins/set", (route) => route.abort(), { times: 1 });
  await openChat(page, "Ben");
  await send(page, "Bring the tent");
  await choose(page, "Bring the tent", "Pin");
  await page.getByRole("button", { name: "Pin message" }).click();
  const question = page.getByRole("dialog");
  await question.getByRole("alert").waitFor();
  await question.getByRole("button", { name: "Cancel" }).click();
  await question.waitFor({ state: "detached" });
  await choose(page, "Bring the tent", "Pin");
  await question.getByRole("radio").first().waitFor();
  expect(await question.getByRole("alert").count()).toBe(0);
});

it("a member is mentioned by the first letters of the name", async () => {
  const groupInfo = { groupID: "1000000001", groupName: "Hikers", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [ben.id, carla.id], groupInfo });
  const photo = sharp({ create: { width: 64, height: 64, channels: 3, background: "green" } });
  await ben.api.updateAvatar({ contentBase64: (await photo.png().toBuffer()).toString("base64") });
  const message = await ben.im.createTextMessage("Where to?");
  await ben.im.sendMessage({ recvID: "", groupID: groupInfo.groupID, message });
  const page = await phoneOf(ann);
  await openChat(page, "Hikers");
  const sender = page.getByRole("button", { name: "Personal profile · Ben" });
  await sender.locator("img").waitFor();
  await composer(page).pressSequentially("Look, @Car");
  await page.getByRole("button", { name: /^Carla, / }).click();
  await expect.poll(() => composer(page).inputValue()).toBe("Look, @Carla ");
  await page.keyboard.type("and @");
  await page.getByRole("button", { name: "All members" }).click();
  await page.getByLabel("Mentioned members").getByText("@All members").waitFor();
  await page.getByRole("button", { name: "Send message" }).click();
  await expect.poll(() => composer(page).inputValue()).toBe("");
  await page.keyboard.type("Look, @Car");
  await page.getByRole("button", { name: /^Carla, / }).waitFor();

  const mentioned = async () => {
    const [row] = await carla.im.getConversationListSplit({ offset: 0, count: 1 });
    return JSON.parse(row?.latestMsg ?? "{}").atTextElem?.atUserList;
  };
  await expect.poll(mentioned).toEqual([carla.id, "AtAllTag"]);
});

it("with keys Enter chooses a member, however soon it comes, and then sends", async () => {
  const groupInfo = { groupID: "1000000002", groupName: "Climbers", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [ben.id, carla.id], groupInfo });
  const page = await phoneOf(ann, { isMobile: false, hasTouch: false });
  await openChat(page, "Climbers");
  await page.keyboard.type("@");
  await page.getByRole("button", { name: /^Ben, / }).waitFor();
  await page.keyboard.type("b");
  // People press Enter with the last letter still held, and write on at once.
  await page.keyboard.down("e");
  await page.keyboard.press("Enter");
  await page.keyboard.up("e");
  await page.keyboard.type("come!");
  expect(await composer(page).inputValue()).toBe("@Ben come!");
  await page.getByLabel("Mentioned members").getByText("@Ben").waitFor();
  await page.keyboard.press("Enter");
  await bubble(page, "@Ben come!").waitFor();
  await page.keyboard.type("Hi @all");
  await page.keyboard.press("Enter");
  await bubble(page, "Hi @all").waitFor();
});

it("Enter does not send a name that is still being looked for", async () => {
  const groupInfo = { groupID: "1000000003", groupName: "Skiers", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [ben.id, carla.id], groupInfo });
  const phone = await app.openPhone({ isMobile: false, hasTouch: false });
  const { page } = phone;
  // As in a group that is too large to be read at once.
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => {
      if (!message.includes("getGroupMemberList")) server.send(message);
    });
  });
  await page.route("**/get_group_member_list", async (route) => {
    await page.waitForTimeout(1000);
    await route.continue();
  });
  await page.reload();
  await enterServer(phone);
  await signIn(phone, ann.name);
  await openChat(page, "Skiers");
  await page.keyboard.type("@carl");
  await page.keyboard.press("Enter");
  expect(await composer(page).inputValue()).toBe("@carl ");
  await page.getByRole("button", { name: /^Carla, / }).waitFor();
  await page.keyboard.press("Enter");
  await page.keyboard.type("come!");
  expect(await composer(page).inputValue()).toBe("@Carla come!");
});

it("a message found by a search is forwarded to somebody else", async () => {
  await ben.write(ann, "The key lies under the blue stone");
  for (let count = 1; count <= 30; count += 1) await ben.write(ann, `Weather report ${count}`);
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  await page.getByRole("button", { name: "Chat Info" }).click();
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.getByLabel("Search text messages").fill("blue STONE");
  const found = page.getByRole("button", { name: /blue stone/ });
  await found.waitFor();
  const title = await page.title();
  await ben.write(ann, "Have you found it?");
  await expect.poll(() => page.title()).not.toBe(title);
  await found.click();

  await choose(page, "The key lies", "Forward");
  // The end of the chat was not in sight.
  const request = { sourceID: ben.id, sessionType: 1 };
  expect((await ann.im.getOneConversation(request)).unreadCount).toBeGreaterThan(0);
  await page.getByLabel("Search chats or contacts").fill("carl");
  await page.getByRole("button", { name: /^Carla/ }).click();
  await bubble(page, "You: The key lies under the blue stone").waitFor();
  await page.getByRole("button", { name: "Chat Info" }).waitFor();
  expect(await page.getByText("Carla", { exact: true }).last().isVisible()).toBe(true);
});

it("what comes while messages are selected moves none of them, and is read after that", async () => {
  for (const text of ["Soup", "Bread", "Wine"]) await ben.write(ann, text);
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  await choose(page, "Wine", "Select");
  const soup = await settled(() => page.getByRole("checkbox", { name: /Soup/ }).boundingBox());
  const title = await page.title();
  await ben.write(ann, "And cheese");
  await expect.poll(() => page.title()).not.toBe(title);
  await page.touchscreen.tap(100, (soup?.y ?? 0) + 10);
  const selected = page.getByRole("checkbox", { checked: true });
  await expect.poll(() => selected.count()).toBe(2);
  expect(await selected.first().getAttribute("aria-label")).toContain("Soup");
  await page.getByRole("button", { name: "Cancel" }).click();
  await bubble(page, "And cheese").waitFor();
  await expect.poll(() => page.title()).toBe(title);
});

it("the emoji panel and the keyboard take each other's place", async () => {
  await ben.write(ann, "The last line");
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  await addKeyboard(page);
  const bottomOf = async (of: ReturnType<typeof bubble>) => {
    const box = await of.boundingBox();
    return box ? Math.round(box.y + box.height) : 0;
  };
  const isAbove = async (height: number) => {
    await expect.poll(() => bottomOf(composer(page))).toBeLessThan(844 - height);
    await expect.poll(() => bottomOf(composer(page))).toBeGreaterThan(844 - height - 40);
    const gap = async () =>
      (await bottomOf(composer(page))) - (await bottomOf(bubble(page, "last")));
    await expect.poll(gap).toBeGreaterThan(40);
  };

  await page.evaluate(() => {
    const { port1, port2 } = new MessageChannel();
    // After each frame: what it has painted.
    port1.onmessage = () => {
      let list = document.querySelector('[aria-label*="The last line"]');
      while (list && !/auto|scroll/.test(getComputedStyle(list).overflowY)) {
        list = list.parentElement;
      }
      if (!list) return;
      const hidden = list.scrollHeight - list.clientHeight - list.scrollTop;
      document.body.dataset.hidden = String(
        Math.max(Number(document.body.dataset.hidden ?? 0), Math.round(hidden)),
      );
    };
    requestAnimationFrame(function look() {
      port2.postMessage(undefined);
      requestAnimationFrame(look);
    });
  });

  await composer(page).click();
  await isAbove(300);
  await page.keyboard.type("A for you");
  for (let step = 0; step < " for you".length; step += 1) await page.keyboard.press("ArrowLeft");
  await page.getByRole("button", { name: "Emoji", exact: true }).click();
  await page.getByRole("button", { name: "Insert Rose" }).click();
  await isAbove(300);
  await composer(page).click();
  await page.getByRole("button", { name: "Insert Rose" }).waitFor({ state: "detached" });
  await isAbove(300);
  expect(await composer(page).inputValue()).toBe("A🌹 for you");
  expect(await page.evaluate("Number(document.body.dataset.hidden)")).toBeLessThan(40);
});

it("the menu of a message stays when the finger that opened it is lifted", async () => {
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  const copy = page.getByRole("button", { name: "Copy", exact: true });
  const finger = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchEnd", touchPoints: { x: number; y: number }[]) =>
    finger.send("Input.dispatchTouchEvent", { type, touchPoints });
  const hold = async () => {
    const box = await bubble(page, "The last line").boundingBox();
    await touch("touchStart", [{ x: (box?.x ?? 0) + 20, y: (box?.y ?? 0) + 20 }]);
    await page.waitForTimeout(500);
    if (await copy.isVisible()) return true;
    // A list that still finds its place takes the finger for a scroll.
    await touch("touchEnd", []);
    return false;
  };
  await expect.poll(hold, { timeout: 10_000 }).toBe(true);
  await touch("touchEnd", []);
  await page.waitForTimeout(400);
  await copy.tap();
  await copy.waitFor({ state: "detached" });
});

it("Escape closes the menu of a message first, and then leaves the field", async () => {
  await ben.write(ann, "Any news?");
  const page = await phoneOf(ann);
  await openChat(page, "Ben");
  await composer(page).click();
  // Unlike a mouse, a finger that holds a message leaves the focus in the field.
  const finger = await Finger.on(page);
  await finger.press(bubble(page, "Any news?"));
  const menu = page.getByRole("dialog", { name: "Message Actions" });
  await menu.waitFor();
  await finger.lift();
  const isWriting = () => composer(page).evaluate((field) => field === document.activeElement);
  await page.keyboard.press("Escape");
  await menu.waitFor({ state: "detached" });
  expect(await isWriting()).toBe(true);
  await page.keyboard.press("Escape");
  expect(await isWriting()).toBe(false);
  expect(await composer(page).isVisible()).toBe(true);
});

it("the calendar of a chat closes in every way, and leads to a day", async () => {
  await ben.write(ann, "A text of today");
  const page = await phoneOf(ann);
  const faults: string[] = [];
  page.on("pageerror", (error) => faults.push(String(error)));
  await openChat(page, "Ben");
  const calendar = page.getByRole("dialog");
  const today = (options: Intl.DateTimeFormatOptions) =>
    new Date().toLocaleDateString("en-US", { month: "long", day: "numeric", ...options });
  const ways = [
    () => calendar.getByRole("button", { name: "Close" }).tap(),
    () => page.keyboard.press("Escape"),
    () => page.touchscreen.tap(195, 60),
    () => calendar.getByRole("button", { name: today({ year: "numeric" }) }).tap(),
  ];
  for (const leave of ways) {
    await page
      .getByRole("button", { name: today({}), exact: true })
      .first()
      .tap();
    await calendar.waitFor();
    await leave();
    await calendar.waitFor({ state: "detached" });
    const isDayChosen = leave === ways.at(-1);
    const shown = isDayChosen
      ? page.getByText(/^You are now contacts/)
      : bubble(page, "A text of today");
    await shown.waitFor();
  }
  expect(faults).toEqual([]);
});

it("a tap beside a menu or a question closes it, and presses nothing below", async () => {
  const page = await phoneOf(ann);
  const dialog = page.getByRole("dialog");
  /** Taps on what the dialog covers. */
  const tapThrough = async (covered: Locator) => {
    const box = await covered.boundingBox();
    if (!box) throw new Error("Nothing lies there");
    await dialog.waitFor();
    await page.touchscreen.tap(box.x + box.width * 0.9, box.y + box.height / 2);
    await dialog.waitFor({ state: "detached" });
    // What the tap pressed would open now.
    await page.waitForTimeout(400);
    expect(await covered.isVisible()).toBe(true);
  };
  const chat = page.getByRole("button", { name: /^Ben,/ });
  await chat.waitFor();
  await page.getByRole("button", { name: "Chat menu" }).tap();
  await tapThrough(chat);

  await page.getByRole("tab", { name: /^Settings/ }).tap();
  await page.getByRole("button", { name: "Log Out" }).dblclick();
  // What the second click closed would be gone now.
  await page.waitForTimeout(400);
  await tapThrough(page.getByRole("button", { name: /^Language/ }));
});
