import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { directConversationID } from "../core/openim/library/conversationIds";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, composer, openChat, send } from "./chatSteps";
import { sendPicture } from "./mediaMessages";
import { settled } from "./settled";
import { withSilence } from "./silence";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, signOut, startAnew, untilSignedIn } from "./steps";
import { storedTexts } from "./storedTexts";

const app = withApp();
type Pair = [Correspondent, Correspondent];
let pairs: Pair[] = [];

beforeAll(async () => {
  const names = [
    ["Ada", "Bob"],
    ["Cara", "Dan"],
    ["Eva", "Fay"],
    ["Gil", "Hana"],
  ];
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  pairs = await Promise.all(
    names.map(async (pair) => (await Promise.all(pair.map(register))) as Pair),
  );
  for (const [one, other] of pairs) await one.befriend(other);
});
afterAll(() => Promise.all(pairs.flat().map((person) => person.leave())));

async function makeGroup(owner: Correspondent, member: Correspondent, groupName: string) {
  const groupInfo = { groupID: `${groupName}${Date.now()}`, groupName, groupType: 2, ex: "" };
  await owner.im.createGroup({ memberUserIDs: [member.id], groupInfo });
  return groupInfo.groupID;
}

async function enter(phone: Phone, { name }: Correspondent): Promise<Page> {
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  return phone.page;
}

test("an open group chat stays as it is while the network is away, which shows at once", async () => {
  const [ada, bob] = pairs[0] as Pair;
  const groupID = await makeGroup(bob, ada, "Rowers");
  const write = async (text: string) => {
    const message = await bob.im.createTextMessage(text);
    await bob.im.sendMessage({ recvID: "", groupID, message });
  };
  for (let count = 1; count <= 60; count += 1) await write(`Stroke ${count}`);
  const page = await enter(await app.openPhone(), ada);
  await openChat(page, "Rowers");
  // The last one stands there alone until the others have come.
  await bubble(page, "Stroke 59").waitFor();
  await settled(() => bubble(page, "Stroke 60").boundingBox());
  await choose(page, "Stroke 60", "Reply");
  const pages: string[] = [];
  page.on("websocket", (socket) =>
    socket.on("framesent", ({ payload }) => {
      if (String(payload).includes("getAdvancedHistoryMessageList")) pages.push(String(payload));
    }),
  );

  const sendButton = page.getByRole("button", { name: "Send message" });
  await composer(page).fill("As one");
  await page.context().setOffline(true);
  await expect.poll(() => sendButton.isDisabled(), { timeout: 2000 }).toBe(true);
  expect(await bubble(page, "Stroke 60").isVisible()).toBe(true);
  await page.waitForTimeout(1000);
  expect(await bubble(page, "Stroke 60").isVisible()).toBe(true);
  await page.context().setOffline(false);
  await expect.poll(() => sendButton.isDisabled()).toBe(false);
  await sendButton.click();
  await bubble(page, "As one").getByText("Stroke 60").waitFor();
  expect(pages.length).toBeLessThanOrEqual(1);
  await page.getByRole("button", { name: "Back" }).click();
  await page
    .getByRole("button", { name: /^Rowers,/ })
    .getByText("As one")
    .waitFor();
});

test("what was written on a silent line outlives the page, can be deleted, and goes at sign-out", async () => {
  const [cara, dan] = pairs[1] as Pair;
  await dan.write(cara, "Are you there?");
  const phone = await app.openPhone();
  const { page } = phone;
  const silence = await withSilence(page);
  await enter(phone, cara);
  await openChat(page, "Dan");
  await bubble(page, "Are you there?").waitFor();
  silence(true);
  await choose(page, "Are you there?", "Reply");
  await send(page, "Yes, but slowly");
  await bubble(page, "Yes, but slowly").waitFor({ timeout: 1000 });
  await startAnew(phone);
  silence(false);
  await enter(phone, cara);
  await openChat(page, "Dan");
  const unsent = bubble(page, "Yes, but slowly");
  await unsent.getByRole("button", { name: "Retry Sending" }).waitFor();

  await choose(page, "Yes, but slowly", "Delete");
  await page.getByRole("button", { name: "Delete", exact: true }).last().click();
  await unsent.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Back" }).click();
  await openChat(page, "Dan");
  await bubble(page, "Are you there?").waitFor();
  expect(await unsent.count()).toBe(0);

  silence(true);
  await send(page, "Never sent");
  await page.getByRole("button", { name: "Back" }).click();
  expect(await storedTexts(page)).toMatch(/openim\.\w+\/[\w-]{36}/);
  const start = Date.now();
  await signOut(phone);
  expect(Date.now() - start).toBeLessThan(12_000);
  expect(await storedTexts(page)).not.toMatch(/openim\.\w+\/[\w-]{36}/);
});

test("a text to a group that was never opened shows at once on a silent line, and outlives the page", async () => {
  const [cara, dan] = pairs[1] as Pair;
  await makeGroup(dan, cara, "Bakers");
  const phone = await app.openPhone();
  const { page } = phone;
  const silence = await withSilence(page);
  await enter(phone, cara);
  await page.getByRole("button", { name: /^Bakers,/ }).waitFor();
  silence(true);
  await openChat(page, "Bakers");
  await send(page, "Who has the yeast?");
  await bubble(page, "Who has the yeast?").waitFor({ timeout: 1000 });
  await startAnew(phone);
  silence(false);
  await enter(phone, cara);
  await openChat(page, "Bakers");
  const unsent = bubble(page, "Who has the yeast?");
  await unsent.getByRole("button", { name: "Retry Sending" }).click();
  await unsent.getByRole("img", { name: "Sent" }).waitFor();
});

test("the list of chats fills by itself, whatever was deleted before", async () => {
  const [eva, fay] = pairs[2] as Pair;
  for (const text of ["One", "Two", "Three"]) await fay.write(eva, text);
  const phone = await app.openPhone();
  const { page } = phone;
  await enter(phone, eva);
  await openChat(page, "Fay");
  await choose(page, "Two", "Delete");
  await page.getByRole("button", { name: "Delete", exact: true }).last().click();
  await bubble(page, "Two").waitFor({ state: "detached" });
  await send(page, "Four");
  await bubble(page, "Four").getByRole("img", { name: "Sent" }).waitFor();
  for (let round = 0; round < 3; round += 1) {
    await startAnew(phone);
    await fay.write(eva, `Round ${round}`);
    await enter(phone, eva);
    await page.getByRole("button", { name: /^Fay,/ }).waitFor();
    expect(await page.getByRole("button", { name: "Reload Chats" }).count()).toBe(0);
  }
});

test("pages first opened without a network say so, and pictures come with it", async () => {
  const [gil, hana] = pairs[3] as Pair;
  await hana.write(gil, "Hello");
  const page = await enter(await app.openPhone(), gil);
  const chat = page.getByRole("button", { name: /^Hana,/ });
  await chat.waitFor();
  await page.context().setOffline(true);
  const waiting = page.getByText("Waiting for network…");
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await waiting.last().waitFor();
  await page.getByRole("heading", { name: "Waiting for network…" }).waitFor();
  const seen = await waiting.count();
  await page.getByRole("button", { name: "Blocked Users" }).click();
  await expect.poll(() => waiting.count()).toBe(seen + 1);
  await page.getByRole("button", { name: "Back", exact: true }).click();
  await page.getByRole("tab", { name: /^Chats/ }).click();
  await chat.click();
  await page.getByRole("button", { name: "Chat Info" }).click();
  await page.getByRole("heading", { name: "Hana" }).locator("..").getByText("Waiting").waitFor();
  await page.getByRole("button", { name: "Back" }).click();

  await page.getByRole("button", { name: "Emoji", exact: true }).click();
  const rose = page.getByRole("button", { name: "Insert Rose" });
  await rose.waitFor();
  await expect.poll(() => rose.locator("img").count()).toBe(0);
  await page.context().setOffline(false);
  await rose.locator("img").waitFor();
});

test("what is read without a network stays read, and nothing else", async () => {
  const [gil, hana] = pairs[3] as Pair;
  await hana.write(gil, "One");
  const page = await enter(await app.openPhone(), gil);
  const back = page.getByRole("button", { name: "Back" });
  await openChat(page, "Hana");
  await bubble(page, "One").waitFor();
  await back.click();
  for (const text of ["Two", "Three"]) await hana.write(gil, text);
  await page.getByRole("button", { name: /^Hana, 2 unread/ }).waitFor();
  await page.context().setOffline(true);
  await page.getByRole("heading", { name: "Waiting for network…" }).waitFor();
  await openChat(page, "Hana");
  await bubble(page, "Three").waitFor();
  await back.click();
  await hana.write(gil, "Four");
  await page.context().setOffline(false);
  await page.getByRole("button", { name: /^Hana, 1 unread/ }).waitFor();
});

test('what comes while "Read all" waits for the network stays unread', async () => {
  const [gil, hana] = pairs[3] as Pair;
  const phone = await app.openPhone();
  await withSlowLine(phone.page, 600);
  const page = await enter(phone, gil);
  await hana.write(gil, "Five");
  await page.getByRole("button", { name: /^Hana, [12] unread/ }).waitFor();
  await page.getByRole("button", { name: "Chat menu" }).click();
  await page.getByRole("menuitem", { name: "Read all" }).click();
  await page.context().setOffline(true);
  await page.getByRole("heading", { name: "Waiting for network…" }).waitFor();
  await hana.write(gil, "Are you there?");
  await page.context().setOffline(false);
  await page.getByText("0 chats updated. Retry the remaining chats.").waitFor();
  await page.getByRole("button", { name: /^Hana, [23] unread/ }).waitFor();
});

/** Signed in; `refuse` ends the connection so that another login begins, and waits until that knows its chats. */
async function enterRefusable(person: Correspondent) {
  const phone = await app.openPhone();
  const { page } = phone;
  let send = (_message: string) => {};
  await page.routeWebSocket(/./, (socket) => {
    socket.connectToServer();
    send = (message) => socket.send(message);
  });
  await enter(phone, person);
  const refuse = async () => {
    const read = page.waitForResponse(/get_conversations/);
    send(JSON.stringify({ type: "refused", reason: "busy" }));
    await read;
  };
  return { page, refuse };
}

test("after a connection that the service refused, the chats are there again", async () => {
  const [ada, bob] = pairs[0] as Pair;
  await bob.write(ada, "Still here");
  const { page, refuse } = await enterRefusable(ada);
  const chat = page.getByRole("button", { name: /^Bob,/ });
  await chat.waitFor();
  await refuse();
  await chat.waitFor();
});

test("after such a connection an open chat goes on, with the reply that was being written", async () => {
  const [cara, dan] = pairs[1] as Pair;
  await dan.write(cara, "Soup or salad?");
  const { page, refuse } = await enterRefusable(cara);
  await openChat(page, "Dan");
  await choose(page, "Soup or salad?", "Reply");
  await refuse();
  await bubble(page, "Soup or salad?").waitFor();
  await page.getByText("Reply to Dan").waitFor();
  await choose(page, "Soup or salad?", "Delete");
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await bubble(page, "Soup or salad?").waitFor({ state: "detached" });
  await page.getByText("Reply to Dan").waitFor({ state: "detached" });
});

test("what goes to several chats, or is several messages, goes on when the line is back, and nothing twice", async () => {
  const people = await Promise.all(
    ["Ivy", "Jan", "Kai", "Lea"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  const [ivy, jan, kai, lea] = people as [
    Correspondent,
    Correspondent,
    Correspondent,
    Correspondent,
  ];
  for (const friend of [jan, kai, lea]) await friend.befriend(ivy);
  const background = { r: 90, g: 90, b: 120 };
  const picture = sharp({ create: { width: 300, height: 60, channels: 3, background } }).png();
  for (const text of ["One", "Two"]) {
    await jan.write(ivy, text);
    await sendPicture(jan, ivy, await picture.toBuffer(), { contentType: "image/png" });
  }
  const { page } = await app.openPhone();
  await withSlowLine(page, 300);
  await enter({ page } as Phone, ivy);
  const button = (name: string | RegExp) =>
    page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name }).last();
  /** Takes the network away in the middle. */
  const breakOff = async () => {
    await page.waitForTimeout(500);
    await page.context().setOffline(true);
    await page.waitForTimeout(1500);
    await page.context().setOffline(false);
  };
  const heard = async (friend: Correspondent) => {
    const conversationID = directConversationID(ivy.id, friend.id);
    const request = { conversationID, startClientMsgID: "", count: 20, viewType: 0 };
    const { messageList } = await friend.im.getAdvancedHistoryMessageList(request);
    return messageList.flatMap(({ sendID, contentType, textElem }) =>
      sendID === ivy.id && contentType < 1000 ? (textElem?.content ?? "photo") : [],
    );
  };

  await openChat(page, "Jan");
  await bubble(page, "Two").waitFor();
  await choose(page, "Two", "Select");
  const others = page.getByRole("checkbox", { checked: false });
  while ((await others.count()) > 0) await others.first().click();
  await button(/^Forward/).click();
  await button(/^Kai/).click();
  await page.getByText(/^Forwarding 1/).waitFor();
  await breakOff();
  // Nothing is missing: the chat that has got them opens.
  await bubble(page, "You: Two").waitFor();
  expect(await heard(kai)).toEqual(["One", "photo", "Two", "photo"]);

  for (const _chat of ["Kai", "Jan"]) {
    await button("Back").click();
    await page.waitForTimeout(700);
  }
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await button("Jan").click();
  await button("Share").click();
  for (const name of ["Kai", "Lea"]) await page.getByRole("checkbox", { name }).click();
  await button("Send (2)").click();
  await breakOff();
  await expect.poll(() => heard(lea), { timeout: 9000 }).toHaveLength(1);
  expect(await heard(kai)).toHaveLength(5);

  await button("Share").waitFor();
  const groupInfo = { groupID: `${Date.now()}`, groupName: "Sailors", groupType: 2, ex: "" };
  await ivy.im.createGroup({ memberUserIDs: [jan.id], groupInfo });
  await button("Back").click();
  await button(/^Groups/).click();
  await button(/^Sailors/).click();
  await button("Share group").click();
  await button("Share invite link").click();
  for (const name of ["Jan", "Kai", "Lea"]) await page.getByRole("checkbox", { name }).click();
  await button("Send (3)").click();
  await breakOff();
  await expect.poll(() => heard(lea), { timeout: 9000 }).toHaveLength(2);
  expect([await heard(jan), await heard(kai)].map(({ length }) => length)).toEqual([1, 6]);
  await Promise.all(people.map((person) => person.leave()));
});
