import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterEach, expect, test } from "vitest";
import { directConversationID } from "../core/openim/library/conversationIds";
import { seriousFaults } from "./accessibility";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { hold } from "./chatSteps";
import { sendPicture } from "./mediaMessages";
import { settled } from "./settled";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let people: Correspondent[] = [];
afterEach(async () => {
  for (const person of people) await person.leave();
  people = [];
});

/** Two people who know each other; a server gives each name once. */
async function friends(...names: [string, string]): Promise<[Correspondent, Correspondent]> {
  const [one, other] = names.map((name) => Correspondent.register(app.server.origin, name));
  const pair = [await one, await other] as [Correspondent, Correspondent];
  people = pair;
  await pair[0].befriend(pair[1]);
  return pair;
}

async function openChat(account: Correspondent, peer: string): Promise<Phone> {
  const phone = await app.openPhone();
  await enterServer(phone);
  await signIn(phone, account.auth.user.username);
  await untilSignedIn(phone);
  await enterChat(phone.page, peer);
  return phone;
}

async function enterChat(page: Page, peer: string): Promise<void> {
  await page.getByRole("button", { name: new RegExp(`^${peer}, \\d+ unread`) }).click();
  await field(page).waitFor();
}

const field = (page: Page) => page.getByRole("textbox", { name: "Message", exact: true });
const sendButton = (page: Page) => page.getByRole("button", { name: "Send Message" });
const message = (page: Page, text: string) => page.getByRole("group", { name: text });

async function say(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await sendButton(page).click();
}

async function openMenu(page: Page, text: string): Promise<void> {
  await hold(page, message(page, text), page.getByRole("button", { name: "Forward", exact: true }));
}

test("what one person does shows on the other's phone within a second", async () => {
  const [ann, ben] = await friends("Ann", "Ben");
  await ben.write(ann, "Hello");
  const [one, other] = [await openChat(ann, "Ben"), await openChat(ben, "Ann")];
  const within = async (seen: Promise<unknown>) => {
    const start = performance.now();
    await seen;
    return performance.now() - start;
  };
  const times: Record<string, number[]> = { text: [], receipt: [], edit: [] };
  for (const round of [1, 2, 3]) {
    await say(one.page, `Round ${round}`);
    times.text?.push(await within(message(other.page, `Round ${round}`).waitFor()));
    const read = message(one.page, `Round ${round}`).getByRole("button", { name: /^Read/ });
    times.receipt?.push(await within(read.waitFor()));

    await openMenu(one.page, `Round ${round}`);
    await one.page.getByRole("button", { name: "Edit Message" }).click();
    await one.page.getByRole("textbox").last().fill(`Edited ${round}`);
    await one.page.getByRole("button", { name: "Save" }).click();
    times.edit?.push(await within(message(other.page, `Edited ${round}`).waitFor()));
    await field(one.page).waitFor();
  }
  // The machine that tests may be busy for a moment, hence the best of three.
  for (const [what, taken] of Object.entries(times)) {
    expect(Math.min(...taken), what).toBeLessThan(1000);
  }
  expect(await seriousFaults(one.page)).toEqual([]);
  expect([...one.errors, ...other.errors].filter((error) => !error.includes("404"))).toEqual([]);
});

test("the row that is read stays in its place while older messages load, and on coming back", async () => {
  const [cem, dora] = await friends("Cem", "Dora");
  const words = "some words that fill a line and now and then another one ".repeat(3);
  for (let index = 1; index <= 130; index += 1) {
    await dora.write(cem, `No. ${index}: ${words.slice(0, 10 + ((index * 37) % 160))}`);
  }
  const { page } = await openChat(cem, "Dora");
  await message(page, "No. 130:").waitFor();
  const tops = () =>
    page.getByRole("group", { name: /No\. \d+:/ }).evaluateAll((rows) =>
      Object.fromEntries(
        rows.map((row) => {
          const name = /No\. \d+/.exec(row.getAttribute("aria-label") ?? "")?.[0] ?? "";
          return [name, row.getBoundingClientRect().top];
        }),
      ),
    );

  // A view that shows another row meanwhile is drawn twice, and loads its pictures anew.
  const rows = page.getByRole("group", { name: /No\. \d+:/ });
  const noteViews = () =>
    rows.evaluateAll((all) => {
      for (const row of all) row.setAttribute("data-shown", row.ariaLabel ?? "");
    });
  const changedViews = () =>
    rows.evaluateAll((all) =>
      all
        .filter((row) => Math.abs(row.getBoundingClientRect().top - 500) < 190)
        .map((row) => [row.ariaLabel, row.getAttribute("data-shown")])
        .filter(([now, before]) => now !== before),
    );

  await page.mouse.move(195, 400);
  let before = await settled(tops);
  for (let step = 0; step < 40 && !(await message(page, "No. 3:").isVisible()); step += 1) {
    await noteViews();
    await page.mouse.wheel(0, -300);
    let after = before;
    const strayed = async () => {
      after = await tops();
      const followed = Object.keys(before).filter(
        (name) => (before[name] ?? -1) > 0 && (before[name] ?? 999) < 400 && name in after,
      );
      const moved = followed.map((name) => (after[name] ?? 0) - (before[name] ?? 0));
      return Math.max(0, ...moved.map((distance) => Math.abs(distance - 300)));
    };
    await expect.poll(strayed).toBeLessThanOrEqual(2);
    // What loads above moves nothing afterwards either.
    await settled(tops);
    expect(await strayed()).toBeLessThanOrEqual(2);
    expect(await changedViews()).toEqual([]);
    before = after;
  }
  await page.mouse.wheel(0, 700);
  const left = await settled(tops);
  await page.getByRole("button", { name: "Back" }).last().click();
  await enterChat(page, "Dora");
  const found = await settled(tops);
  const [name = ""] = Object.keys(left).filter((row) => (left[row] ?? 0) > 100);
  expect(Math.abs((found[name] ?? 0) - (left[name] ?? 0))).toBeLessThanOrEqual(2);

  // A day that was chosen is a place too, without any drag.
  const day = (options: Intl.DateTimeFormatOptions) =>
    new Date().toLocaleDateString("en-US", { month: "long", day: "numeric", ...options });
  await page
    .getByRole("button", { name: day({}), exact: true })
    .first()
    .click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: day({ year: "numeric" }) })
    .click();
  await message(page, "No. 1:").waitFor();
  const chosen = await settled(tops);
  await page.getByRole("button", { name: "Back" }).last().click();
  await enterChat(page, "Dora");
  const again = await settled(tops);
  expect(Math.abs((again["No. 1"] ?? 0) - (chosen["No. 1"] ?? 0))).toBeLessThanOrEqual(2);

  // An own message leads to the end from there, also when others come on the way.
  await say(page, "Mine");
  for (const text of ["One more", "Another one", "The last one"]) {
    await page.waitForTimeout(250);
    await dora.write(cem, text);
  }
  const end = async () => {
    const [last, composer] = [
      await message(page, "The last one").boundingBox(),
      await field(page).boundingBox(),
    ];
    return last && composer ? last.y + last.height - composer.y : Number.NaN;
  };
  await expect.poll(end).toBeLessThan(0);
});

test("many messages at once are followed at the end of the list, and never while reading above it", async () => {
  const [gus, hana] = await friends("Gus", "Hana");
  const burst = async (name: string) => {
    for (let index = 1; index <= 40; index += 1) {
      await hana.write(gus, `${name} ${index}: ${"la ".repeat((index * 7) % 60)}`);
    }
  };
  await burst("First");
  const { page } = await openChat(gus, "Hana");
  const bottomOf = async (name: string) => {
    const box = await message(page, name).boundingBox();
    return box && Math.round(box.y + box.height);
  };
  await message(page, "First 40:").waitFor();
  const end = await settled(() => bottomOf("First 40:"));
  await burst("Second");
  await expect.poll(() => bottomOf("Second 40:").catch(() => undefined)).toBe(end);
  const unread = async () =>
    (await gus.im.getOneConversation({ sourceID: hana.id, sessionType: 1 })).unreadCount;
  await expect.poll(unread).toBe(0);

  await page.mouse.move(195, 400);
  await page.mouse.wheel(0, -400);
  await expect.poll(() => bottomOf("Second 40:")).not.toBe(end);
  const place = await settled(() => bottomOf("Second 37:"));
  await burst("Third");
  await page.waitForTimeout(800);
  expect(await bottomOf("Second 37:")).toBe(place);
  expect(await unread()).toBe(40);
  await page.getByRole("button", { name: "Latest Messages" }).click();
  await expect.poll(() => bottomOf("Third 40:").catch(() => undefined)).toBe(end);
});

test("on a slow phone, too, a chat opens at the end of a message that is taller than the screen", async () => {
  const [kim, leo] = await friends("Kim", "Leo");
  for (let index = 1; index <= 20; index += 1) await leo.write(kim, `Line ${index}`);
  await leo.write(kim, `Recipe ${"la ".repeat(1200)}`);
  const { page } = await openChat(kim, "Leo");
  await page.getByRole("button", { name: "Back" }).click();
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setCPUThrottlingRate", { rate: 8 });
  await enterChat(page, "Leo");
  const end = await settled(async () => {
    const box = await message(page, "Recipe").boundingBox();
    return box && box.y + box.height;
  });
  expect(end).toBeLessThan((await field(page).boundingBox())?.y ?? 0);
});

test("whoever is put back into a group sees the end of its open chat", async () => {
  const [ida, jan] = await friends("Ida", "Jan");
  const groupInfo = { groupID: "1000000002", groupName: "Rowers", groupType: 2, ex: "" };
  const { groupID } = await ida.im.createGroup({ memberUserIDs: [jan.id], groupInfo });
  for (let index = 1; index <= 30; index += 1) {
    const line = await ida.im.createTextMessage(`Line ${index}: ${"la ".repeat((index * 7) % 40)}`);
    await ida.im.sendMessage({ recvID: "", groupID, message: line });
  }
  const { page } = await openChat(jan, "Rowers");
  await message(page, "Line 30:").waitFor();
  const notices = page.getByText("Members joined the group");
  const newest = () =>
    notices.evaluateAll((all) => Math.max(...all.map((one) => one.getBoundingClientRect().bottom)));
  for (let round = 1; round <= 4; round += 1) {
    const change = { groupID, userIDList: [jan.id], reason: "" };
    await ida.im.kickGroupMember(change);
    await page.waitForTimeout(300);
    await ida.im.inviteUserToGroup(change);
    // The list of chats below has the newest as well.
    await expect.poll(() => notices.count()).toBe(round + 1);
    const end = await settled(newest);
    expect(end).toBeLessThan((await field(page).boundingBox())?.y ?? 0);
  }
});

test("what is written while the server is away is sent once it is back, and only once", async () => {
  const [eve, finn] = await friends("Eve", "Finn");
  await finn.write(eve, "Hello");
  const { page } = await openChat(eve, "Finn");
  await message(page, "Hello").waitFor();
  await say(page, "Before");
  await message(page, "Before").getByRole("img", { name: "Sent" }).waitFor();

  await app.server.kill();
  await field(page).fill("Written offline");
  await expect.poll(() => sendButton(page).isDisabled()).toBe(true);
  await page.getByRole("button", { name: "Back" }).last().click();
  await enterChat(page, "Finn");
  expect(await field(page).inputValue()).toBe("Written offline");

  await app.server.resume();
  await sendButton(page).click();
  await message(page, "Written offline").getByRole("img", { name: "Sent" }).waitFor();
  expect(await field(page).inputValue()).toBe("");
  expect(await message(page, "Written offline").count()).toBe(1);
});

test("whoever goes back at once on a slow line has forwarded and deleted all that was chosen", async () => {
  const [lisa, mats] = await friends("Lisa", "Mats");
  const nora = await Correspondent.register(app.server.origin, "Nora");
  people.push(nora);
  await nora.befriend(lisa);
  for (let index = 1; index <= 4; index += 1) await mats.write(lisa, `Line ${index}`);
  const phone = await app.openPhone();
  const { page } = phone;
  await withSlowLine(page, 600);
  await enterServer(phone);
  await signIn(phone, lisa.name);
  await untilSignedIn(phone);
  const textsOf = async (owner: Correspondent, other: Correspondent) => {
    const conversationID = directConversationID(owner.id, other.id);
    const request = { conversationID, startClientMsgID: "", count: 20, viewType: 0 };
    const { messageList } = await owner.im.getAdvancedHistoryMessageList(request);
    return messageList.flatMap(({ textElem }) => textElem?.content ?? []);
  };
  const chooseAll = async (action: string) => {
    await enterChat(page, "Mats");
    await openMenu(page, "Line 4");
    await page.getByRole("button", { name: "Select", exact: true }).click();
    for (const index of [1, 2, 3]) {
      await page.getByRole("checkbox", { name: `Line ${index}` }).click();
    }
    await page.getByRole("button", { name: `${action} selected messages` }).click();
  };

  await chooseAll("Forward");
  await page.getByRole("button", { name: /^Nora/ }).last().click();
  await page.waitForTimeout(500);
  await page.goBack();
  // What stayed selected would be forwarded once more.
  await field(page).waitFor();
  await page.waitForTimeout(500);
  await page.goBack();
  await expect.poll(() => textsOf(nora, lisa)).toHaveLength(4);
  await chooseAll("Delete");
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await page.waitForTimeout(500);
  await page.goBack();
  await expect.poll(() => textsOf(lisa, mats)).toEqual([]);
});

test.each([
  { what: "a text", names: ["Olga", "Paul", "Rita"] },
  { what: "a photo that fills the screen", names: ["Otto", "Pia", "Rosa"] },
])("what comes while $what is forwarded is not read by whoever is led away", async (row) => {
  const [own = "", peer = "", third = ""] = row.names;
  const [reader, writer] = await friends(own, peer);
  const other = await Correspondent.register(app.server.origin, third);
  people.push(other);
  await other.befriend(reader);
  const photo = sharp({ create: { width: 64, height: 64, channels: 3, background: "green" } });
  await writer.write(reader, "A recipe");
  await sendPicture(writer, reader, await photo.jpeg().toBuffer());
  const { page } = await openChat(reader, peer);
  if (row.what === "a text") await openMenu(page, "A recipe");
  else await message(page, "Photo").getByRole("button").first().click();
  await writer.write(reader, "Can you fetch Tim?");
  await expect.poll(() => page.title()).toBe("(1) Pelio Chat");
  await page.getByRole("button", { name: /^Forward/ }).click();
  await page
    .getByRole("button", { name: new RegExp(`^${third}`) })
    .last()
    .click();
  await page.getByRole("heading", { name: third }).waitFor();
  // The server hears of it after all that was marked before.
  await say(page, "Enjoy!");
  await message(page, "Enjoy!").getByRole("img", { name: "Sent" }).waitFor();
  const request = { sourceID: writer.id, sessionType: 1 };
  expect((await reader.im.getOneConversation(request)).unreadCount).toBe(1);
});
