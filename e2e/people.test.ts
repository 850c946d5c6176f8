import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterEach, expect, test } from "vitest";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, openChat, send } from "./chatSteps";
import { turnTo } from "./notificationSteps";
import { withSlowLine } from "./slowLine";
import { enterServer, registerAccount, signIn, startAnew, untilSignedIn } from "./steps";
import { swipe } from "./swipe";

const app = withApp();
let people: Correspondent[] = [];

afterEach(async () => {
  for (const person of people) await person.leave();
  people = [];
});

async function join(name: string): Promise<Correspondent> {
  const person = await Correspondent.register(app.server.origin, name);
  people.push(person);
  return person;
}

/** Signs somebody in who has an account already. */
async function enter({ name }: Correspondent, phone?: Phone): Promise<Phone> {
  const entered = phone ?? (await app.openPhone());
  await enterServer(entered);
  await signIn(entered, name);
  await untilSignedIn(entered);
  return entered;
}

const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });
const openTab = (page: Page, name: RegExp) => page.getByRole("tab", { name }).click();
const chat = (page: Page, name: string) => button(page, new RegExp(`^${name}, \\d+ unread`));

/** The username that the server has given, as the settings show it. */
async function usernameOn({ page }: Phone): Promise<string> {
  await openTab(page, /^Settings/);
  return page.getByText(/^@\w+$/).innerText();
}

test("two new accounts find each other by username and have a chat", async () => {
  const ann = await app.openPhone();
  const ben = await app.openPhone();
  await Promise.all([registerAccount(ann, "Ann Lee"), registerAccount(ben, "Ben Ode")]);
  const username = await usernameOn(ben);

  await openTab(ann.page, /^Contacts/);
  await button(ann.page, "Add Friend").click();
  await ann.page.getByLabel("Full Username").fill(` ${username.toUpperCase()} `);
  await button(ann.page, "Find Account").click();
  await ann.page.getByLabel("Request Message").fill("We met on the boat.");
  // What was written is still there after a way back and a second search.
  await button(ann.page, "Back").click();
  await button(ann.page, "Find Account").click();
  await ann.page.getByText("We met on the boat.").waitFor();
  await button(ann.page, "Send Friend Request").click();
  await ann.page.getByText(/^Friend request submitted/).waitFor();

  await openTab(ben.page, /^Contacts/);
  await button(ben.page, /^Friend Requests/).click();
  await ben.page.getByText("We met on the boat.").waitFor();
  await button(ben.page, "Accept").click();
  await ben.page.getByText("Accepted", { exact: true }).waitFor();
  await button(ben.page, "Back").click();
  await button(ben.page, "Ann Lee").waitFor();

  await openTab(ben.page, /^Chats/);
  await chat(ben.page, "Ann Lee").waitFor();
  await button(ann.page, "Back").click();
  await button(ann.page, "Back").click();
  await openTab(ann.page, /^Chats/);
  await chat(ann.page, "Ben Ode").waitFor();
});

test("a friend who is searched for a group shows above the keyboard of a small phone", async () => {
  const [una, sven] = [await join("Una"), await join("Sven")];
  await sven.befriend(una);
  const { page } = await enter(una, await app.openPhone({ viewport: { width: 375, height: 553 } }));
  await button(page, "New").click();
  await button(page, /^New Group/).click();
  await page.getByLabel("Group Name").fill("Boat club");
  await button(page, "Create Group").click();
  const sheet = page.getByRole("dialog", { name: "Choose friends for group" });
  const name = sheet.getByText("Sven", { exact: true }).last();
  // Those who are chosen already give way.
  await name.click();
  await sheet.getByRole("searchbox").fill("Sven");
  await page.setViewportSize({ width: 375, height: 300 });
  const foot = async () => {
    const box = await name.boundingBox();
    return box ? box.y + box.height : Number.POSITIVE_INFINITY;
  };
  await expect.poll(foot).toBeLessThan(300);
});

test("a group of friends is there for all of them", async () => {
  const [ann, ben, cat] = [await join("Ann"), await join("Ben"), await join("Cat")];
  await ben.befriend(ann);
  await cat.befriend(ann);
  const { page } = await enter(ann);
  const { page: other } = await enter(cat);

  await button(page, "New").click();
  await button(page, /^New Group/).click();
  // The server takes no name with such a character.
  await page.getByLabel("Group Name").fill("Boat\u0007club");
  await button(page, "Create Group").click();
  const sheet = page.getByRole("dialog", { name: "Choose friends for group" });
  expect(await sheet.getByRole("button", { name: "Done" }).isDisabled()).toBe(true);
  await sheet.getByRole("button", { name: "Cat", exact: true }).click();
  await sheet.getByRole("button", { name: "Ben", exact: true }).click();
  await sheet.getByRole("button", { name: "Done" }).click();
  await page.getByText("Check your input and try again.").waitFor();
  await page.getByLabel("Group Name").fill("  Boat   club ");
  await button(page, "Create Group").click();
  await sheet.getByRole("button", { name: "Done" }).click();

  await page.getByText("Members: 3").waitFor();
  await button(page, "Back").click();
  const title = /^Boat club\s+3 members/;
  await button(page, title).waitFor();
  await chat(other, "Boat club").click();
  await button(other, title).waitFor();
});

test("a friend is blocked, unblocked and deleted after a question each", async () => {
  const [ann, ben] = [await join("Ann Moor"), await join("Ben Moor")];
  await ben.befriend(ann);
  const { page } = await enter(ann);
  await openTab(page, /^Contacts/);
  await button(page, "Ben Moor").click();
  await button(page, "Back").click();
  // The letters go on leading somewhere after the page was covered.
  await button(page, "B").click();
  await button(page, "Ben Moor").click();

  const choose = async (item: string, answer?: string) => {
    await button(page, "More").click();
    const menu = page.getByRole("dialog", { name: "More" });
    await menu.getByRole("button", { name: item }).click();
    if (answer) await page.getByRole("dialog").getByRole("button", { name: answer }).click();
  };
  await choose("Block User", "Cancel");
  await choose("Block User", "Block User");
  await page.getByText("Blocked", { exact: true }).waitFor();
  await choose("Unblock User");
  await page.getByText("Friend on this server").waitFor();

  await choose("Delete Friend", "Delete");
  await page.getByText("No Contacts").waitFor();
  await openTab(page, /^Chats/);
  await page.getByText("No Chats").waitFor();
});

test("a request that was swiped off the list stays away", async () => {
  const ann = await join("Ann Wood");
  for (const name of ["Dan Wood", "Eve Wood"]) {
    const person = await join(name);
    await person.im.addFriend({ toUserID: ann.id, reqMsg: `${name} here` });
  }
  const phone = await enter(ann);
  const { page } = phone;
  const openRequests = async () => {
    await openTab(page, /^Contacts/);
    await button(page, /^Friend Requests/).click();
    await page.getByText("Eve Wood here").waitFor();
  };
  await openRequests();
  await swipe(page, page.getByText("Dan Wood here"), -120);
  await button(page, "Delete request").waitFor();
  await page.keyboard.press("Escape");
  await button(page, "Delete request").waitFor({ state: "detached" });
  await swipe(page, page.getByText("Dan Wood here"), -120);
  await button(page, "Delete request").click();
  await expect.poll(() => page.getByText("Dan Wood here").count()).toBe(0);

  await startAnew(phone);
  await enter(ann, phone);
  await openRequests();
  expect(await page.getByText("Dan Wood here").count()).toBe(0);
});

test("a friend's new name and photo show by themselves, and so does a friend who was deleted and added again", async () => {
  const [ann, ben] = [await join("Ann Hill"), await join("Ben Hill")];
  await ben.befriend(ann);
  await ben.write(ann, "Hello");
  const { page } = await enter(ann);
  // Looking at the contacts teaches the app their names.
  await openTab(page, /^Contacts/);
  await button(page, "Ben Hill").waitFor();
  await openTab(page, /^Chats/);
  await chat(page, "Ben Hill").waitFor();
  const { username } = ben.auth.user;
  await ben.api.updateProfile({ username, displayName: "Benjamin" });
  await chat(page, "Benjamin").waitFor();
  expect(await chat(page, "Benjamin").locator("img").count()).toBe(0);
  const photo = sharp({ create: { width: 40, height: 40, channels: 3, background: "#3a7" } });
  await ben.api.updateAvatar({ contentBase64: (await photo.png().toBuffer()).toString("base64") });
  await chat(page, "Benjamin").locator("img").waitFor();

  await openTab(page, /^Contacts/);
  await button(page, "Benjamin").click();
  await button(page, "More").click();
  await page.getByRole("dialog").getByRole("button", { name: "Delete Friend" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await page.getByText("No Contacts").waitFor();
  await openTab(page, /^Chats/);
  await page.getByText("No Chats").waitFor();
  await ben.befriend(ann);
  await ben.write(ann, "Friends again");
  await chat(page, "Benjamin").waitFor();
});

test("whoever is removed as a friend sees it at once, keeps the chat and can ask again", async () => {
  const [ann, ben] = [await join("Ann Vale"), await join("Ben Vale")];
  await ben.befriend(ann);
  await ben.write(ann, "See you");
  const { page } = await enter(ann);
  await openTab(page, /^Contacts/);
  await button(page, "Ben Vale").click();
  await page.getByText("Friend on this server").waitFor();

  await ben.im.deleteFriend(ann.id);
  await page.getByText("Not a friend").waitFor();
  await button(page, "Add Friend").waitFor();
  await button(page, "Back").click();
  await page.getByText("No Contacts").waitFor();

  await openTab(page, /^Chats/);
  await openChat(page, "Ben Vale");
  await bubble(page, "See you").waitFor();
  await send(page, "Are you there?");
  await page.getByText(/not your friend yet/).waitFor();

  await button(page, /^Ben Vale/).click();
  await button(page, "Add Friend").click();
  await page.getByRole("dialog").getByRole("button", { name: "Confirm" }).click();
  await button(page, "Request Sent").waitFor();
  await ben.im.acceptFriendApplication({ toUserID: ann.id, handleMsg: "" });
  await page.getByText("Friend on this server").waitFor();
  await button(page, "Back").click();
  const heard = new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
  await send(page, "Friends again");
  expect(await heard).toMatchObject([{ textElem: { content: "Friends again" } }]);
});

test("a request that was sent says so", async () => {
  const [ann, ben] = [await join("Ann Dale"), await join("Ben Dale")];
  await ann.im.addFriend({ toUserID: ben.id, reqMsg: "" });
  const { page } = await enter(ann);
  await openTab(page, /^Contacts/);
  await button(page, /^Friend Requests/).click();
  await page.getByText("Sent", { exact: true }).click();
  await page.getByText("Friend request sent").waitFor();
});

test("a private name is saved though the app is left at once, or the line breaks", async () => {
  const [ann, ben] = [await join("Ann Reed"), await join("Ben Reed")];
  await ben.befriend(ann);
  const phone = await app.openPhone();
  const { page } = phone;
  await withSlowLine(page, 500);
  await enter(ann, phone);
  await openChat(page, "Ben Reed");
  await button(page, "Chat Info").click();
  await page.getByText("Private Name").click();
  const save = async (name: string) => {
    await page.getByRole("textbox", { name: "Private name" }).fill(name);
    await button(page, "Save").click();
    await page.waitForTimeout(200);
  };
  const names = async () => (await ann.api.getChatOrganization()).notes.map(({ label }) => label);

  await save("Benny");
  await turnTo(page, "hidden");
  await expect.poll(names).toEqual(["Benny"]);
  await turnTo(page, "visible");
  await save("Neighbour");
  await page.context().setOffline(true);
  await page.waitForTimeout(500);
  await page.context().setOffline(false);
  await expect.poll(names).toEqual(["Neighbour"]);
  await page.getByText(/^(Saved|Previous save confirmed)$/).waitFor();

  // What another device has made impossible is told on whichever page the person has gone on to.
  const change = { type: "set-note", target: { kind: "user", id: ben.id }, label: "Me" } as const;
  await ann.api.updateChatOrganization({ requestId: randomUUID(), expectedRevision: 2, change });
  let answer = () => {};
  const isLeft = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route("**/v1/chat-organization", (route) => isLeft.then(() => route.fallback()));
  await save("Friend");
  await button(page, "Back").click();
  await button(page, "Back").click();
  await page.waitForTimeout(500);
  answer();
  await page.getByText(/^Folders or personal names changed elsewhere/).waitFor();
});

test("a picture chosen for a folder is in its draft though the page is left at once", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await withSlowLine(page, 500);
  await enter(await join("Ann Wade"), phone);
  await openTab(page, /^Settings/);
  await button(page, /^Chat Folders/).click();
  await button(page, "New").click();
  const chooser = page.waitForEvent("filechooser");
  await button(page, "Change folder icon").click();
  const create = { width: 40, height: 40, channels: 3, background: "red" } as const;
  const buffer = await sharp({ create }).png().toBuffer();
  await (await chooser).setFiles({ name: "red.png", mimeType: "image/png", buffer });
  await button(page, "Back").click();
  await button(page, /^Untitled Folder/).waitFor();
});

test("whoever has ended a friendship keeps their name after the private one was cleared", async () => {
  const [ann, ben] = [await join("Ann Fall"), await join("Ben Fall")];
  await ben.befriend(ann);
  await ben.write(ann, "Farewell");
  const target = { kind: "user" as const, id: ben.id };
  for (const [expectedRevision, label] of ["Benny", ""].entries()) {
    const change = { type: "set-note" as const, target, label };
    await ann.api.updateChatOrganization({ requestId: randomUUID(), expectedRevision, change });
  }
  await ben.im.deleteFriend(ann.id);
  const { page } = await enter(ann);
  await chat(page, "Ben Fall").waitFor();
});

test("unread messages are counted though another tab was chosen before the chats were there", async () => {
  const [ann, ben] = [await join("Ann Rush"), await join("Ben Rush")];
  await ben.befriend(ann);
  await ben.write(ann, "Hello");
  const phone = await app.openPhone();
  await withSlowLine(phone.page, 800);
  await enter(ann, phone);
  await openTab(phone.page, /^Contacts/);
  await phone.page.getByRole("tab", { name: "Chats" }).getByText("1", { exact: true }).waitFor();
});
