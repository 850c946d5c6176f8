import { randomUUID } from "node:crypto";
import type { BrowserContextOptions, Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, composer, openChat, send } from "./chatSteps";
import { addIphoneRules } from "./iphone";
import { shown, tap, turnTo, untilShown } from "./notificationSteps";
import { enterServer, registerAccount, signIn, signOut, startAnew, untilSignedIn } from "./steps";

const app = withApp();

/** Somebody with two friends, who know each other, signed in where notifications are allowed. */
async function signedIn(trip: string, options: BrowserContextOptions = {}) {
  const names = ["Me", "Ann", "Ben"].map((name) => `${name} ${trip}`);
  const [me, ann, ben] = await Promise.all(
    names.map((name) => Correspondent.register(app.server.origin, name)),
  );
  if (!me || !ann || !ben) throw new Error("Nobody there");
  await me.befriend(ann);
  await me.befriend(ben);
  await ann.befriend(ben);
  await me.api.changeAccountPreference({ section: "notifications", key: "preview", value: true });
  const phone = await app.openPhone({ permissions: ["notifications"], ...options });
  await enterServer(phone);
  // Until they are known nothing notifies.
  const preferences = phone.page.waitForResponse(/preferences/);
  await signIn(phone, me.name);
  await untilSignedIn(phone);
  await preferences;
  await phone.page.getByRole("button", { name: /^Ben / }).waitFor();
  return { me, ann, ben, phone, page: phone.page };
}

test("a notification leads to its chat, and goes when that is read or the person signs out", async () => {
  const { me, ann, ben, phone, page } = await signedIn("A");
  await ann.write(me, "Are you there?");
  await untilShown(page, ["Ann A: Are you there?"]);
  await expect.poll(() => page.title()).toBe("(1) Pelio Chat");

  await tap(page, "Are you there?");
  await composer(page).waitFor();
  await untilShown(page, []);
  await expect.poll(() => page.title()).toBe("Pelio Chat");

  await ann.write(me, "You see this");
  await bubble(page, "You see this").waitFor();
  await ben.write(me, "Ben here");
  await untilShown(page, ["Ben A: Ben here"]);
  await turnTo(page, "hidden");
  await ann.write(me, "You are away");
  await untilShown(page, ["Ben A: Ben here", "Ann A: You are away"]);

  await turnTo(page, "visible");
  await untilShown(page, ["Ben A: Ben here"]);
  await page.getByRole("button", { name: "Back" }).click();
  await signOut(phone);
  await untilShown(page, []);
  await expect.poll(() => page.title()).toBe("Pelio Chat");
});

test("what comes to the open chat while the person works in another window is told of", async () => {
  const { me, ann, page } = await signedIn("W", { isMobile: false, hasTouch: false });
  await openChat(page, "Ann W");
  const context = page.context();
  const browser = await context.newCDPSession(page);
  await browser.send("Emulation.setFocusEmulationEnabled", { enabled: false });
  await (await context.newPage()).bringToFront();
  await ann.write(me, "Are you there?");
  await untilShown(page, ["Ann W: Are you there?"]);
  await expect.poll(() => page.title()).toBe("(1) Pelio Chat");
  await page.bringToFront();
  await untilShown(page, []);
});

test("a notification of the very chat leaves what is being edited in it", async () => {
  const { me, ann, page } = await signedIn("J");
  await openChat(page, "Ann J");
  await send(page, "At ten");
  await choose(page, "At ten", "Edit Message");
  const field = page.getByLabel("Edited message text");
  await field.fill("At ten, and bring the o");
  await ann.write(me, "Where?");
  await untilShown(page, ["Ann J: Where?"]);
  await tap(page, "Where?");
  await field.waitFor({ state: "detached" });
  await choose(page, "At ten", "Edit Message");
  expect(await field.inputValue()).toBe("At ten, and bring the o");
  await page.getByRole("button", { name: "Back to Chat" }).click();
  await choose(page, "At ten", "Edit Message");
  const begun = await field.inputValue();
  await page.getByRole("button", { name: "Discard Draft" }).click();
  expect(await field.inputValue()).toBe("At ten");
  await field.fill(`${begun}ars`);
  await page.getByRole("button", { name: "Save Changes" }).click();
  await choose(page, "bring the oars", "Edit Message");
  expect(await field.inputValue()).toBe("At ten, and bring the oars");
});

test("what came while the connection was away notifies afterwards, in groups too", async () => {
  const { me, ann, ben, page } = await signedIn("B");
  const groupID = "1000000009";
  const groupInfo = { groupID, groupName: "Boat", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [me.id, ben.id], groupInfo });
  await page.getByRole("button", { name: /^Boat,/ }).waitFor();
  const writeToGroup = async (text: string) => {
    const message = await ann.im.createTextMessage(text);
    await ann.im.sendMessage({ recvID: "", groupID, message });
  };
  await writeToGroup("Before");
  await untilShown(page, ["Boat: Before"]);

  await page.context().setOffline(true);
  await writeToGroup("We leave at ten");
  await writeToGroup("At eleven");
  await ben.write(me, "Are you coming?");
  expect(await shown(page)).toEqual(["Boat: Before"]);
  await page.context().setOffline(false);
  const missed = ["Ben B: Are you coming?", "Boat: At eleven", "Boat: We leave at ten"];
  await untilShown(page, ["Boat: Before", ...missed]);
});

test("a friend request notifies and leads to its page, also when the tap starts the app", async () => {
  const { me, page } = await signedIn("C");
  const text = "You have a new friend request";
  const requests = (of: Page) => of.getByRole("heading", { name: "Friend Requests" });
  const requestFrom = async (name: string) => {
    const stranger = await Correspondent.register(app.server.origin, name);
    await stranger.im.addFriend({ toUserID: me.id, reqMsg: "" });
    await untilShown(page, [`Pelio Chat: ${text}`]);
  };
  await requestFrom("Cid");
  await tap(page, text);
  await requests(page).waitFor();
  await page.getByRole("button", { name: "Back" }).click();

  // With no window left, the browser opens the app: the tests can only do that themselves.
  await requestFrom("Dot");
  const next = await page.context().newPage();
  await page.close();
  await tap(next, text);
  await next.goto(app.server.origin);
  const again = { page: next, errors: [] };
  await enterServer(again);
  await signIn(again, me.name);
  await requests(next).waitFor();
});

test("a chat is told of by its private name, also one that another device gave it meanwhile", async () => {
  const { me, ann, page } = await signedIn("K");
  await turnTo(page, "hidden");
  const target = { kind: "user", id: ann.id } as const;
  const change = { type: "set-note", target, label: "Neighbour" } as const;
  await me.api.updateChatOrganization({ requestId: randomUUID(), expectedRevision: 0, change });
  const read = page.waitForResponse(/chat-organization/);
  await page.context().setOffline(true);
  await page.context().setOffline(false);
  await (await read).finished();
  await ann.write(me, "Are you in?");
  await untilShown(page, ["Neighbour: Are you in?"]);
});

test("an earlier start's notifications lead to their chats, and go with the account", async () => {
  const { me, ann, ben, phone, page } = await signedIn("D");
  await ann.write(me, "From before");
  await ben.write(me, "Ben too");
  const stranger = await Correspondent.register(app.server.origin, "Eve");
  await stranger.im.addFriend({ toUserID: me.id, reqMsg: "" });
  const request = "Pelio Chat: You have a new friend request";
  const others = ["Ben D: Ben too", request];
  await untilShown(page, ["Ann D: From before", ...others]);

  await startAnew(phone);
  await enterServer(phone);
  await signIn(phone, me.name);
  await untilSignedIn(phone);
  await page.getByRole("button", { name: /^Ann / }).waitFor();
  await tap(page, "From before");
  await bubble(page, "From before").waitFor();
  await untilShown(page, others);
  await page.getByRole("button", { name: "Back" }).click();
  await signOut(phone);
  await untilShown(page, []);
});

test("a request to join is told of no more once the person does not lead the group", async () => {
  const { me, ann, ben, page } = await signedIn("L");
  const groupIDs = ["1000000012", "1000000013"] as const;
  for (const groupID of groupIDs) {
    const groupInfo = { groupID, groupName: "Raft", groupType: 2, ex: "" };
    await me.im.createGroup({ memberUserIDs: [ann.id], groupInfo });
    await ben.im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" });
  }
  const request = "Pelio Chat: New group join request";
  await untilShown(page, [request, request]);
  await me.im.transferGroupOwner({ groupID: groupIDs[0], newOwnerUserID: ann.id });
  await untilShown(page, [request]);
  await me.im.dismissGroup(groupIDs[1]);
  await untilShown(page, []);
});

test("an event elsewhere or another sound leaves notifications as they are", async () => {
  const { me, ann, ben, page } = await signedIn("E");
  const addToGroup = async (groupID: string, groupName: string) => {
    const groupInfo = { groupID, groupName, groupType: 2, ex: "" };
    await ann.im.createGroup({ memberUserIDs: [me.id, ben.id], groupInfo });
    await page.getByRole("button", { name: new RegExp(`^${groupName},`) }).waitFor();
  };
  await addToGroup("1000000010", "Ship");
  const ahoy = await ann.im.createTextMessage("Ahoy");
  await ann.im.sendMessage({ recvID: "", groupID: "1000000010", message: ahoy });
  await ben.write(me, "Two");
  const kept = ["Ship: Ahoy", "Ben E: Two"];
  const taken = await ben.im.createTextMessage("Sorry, wrong chat");
  await ben.im.sendMessage({ recvID: me.id, groupID: "", message: taken });
  await untilShown(page, [...kept, "Ben E: Sorry, wrong chat"]);

  await addToGroup("1000000011", "Raft");
  const conversationID = `direct_${[me.id, ben.id].sort().join("_")}`;
  await ben.im.revokeMessage({ conversationID, clientMsgID: taken.clientMsgID });
  await untilShown(page, kept);

  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Notifications/ }).click();
  const sound = page.getByRole("switch", { name: "Sound" });
  await sound.click();
  await expect.poll(() => sound.isChecked()).toBe(false);
  expect((await shown(page)).sort()).toEqual(kept.sort());

  // The answer comes after the page was left.
  let answer = () => {};
  const isLeft = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route("**/preferences/change", (route) => isLeft.then(() => route.continue()));
  await page.getByRole("switch", { name: "Message preview" }).click();
  await page.getByRole("button", { name: "Back" }).click();
  await page.getByRole("tab", { name: /^Settings/ }).waitFor();
  answer();
  await untilShown(page, []);
  await ann.write(me, "Private");
  await untilShown(page, ["Pelio Chat: You have a new message"]);
});

test("two windows tell of a message once, and of none that is read in one of them", async () => {
  const { me, ann, ben, page } = await signedIn("F");
  const other = await page.context().newPage();
  await other.goto(app.server.origin);
  const second = { page: other, errors: [] };
  await enterServer(second);
  await signIn(second, me.name);
  await untilSignedIn(second);
  await openChat(other, "Ann F");
  for (const text of ["One", "Two", "Three"]) {
    await ann.write(me, `Read ${text}`);
    await ben.write(me, text);
    await bubble(other, `Read ${text}`).waitFor();
  }
  await untilShown(page, ["Ben F: One", "Ben F: Two", "Ben F: Three"]);
});

test("a browser that has no notifications says so, and does not speak of later", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await addIphoneRules(page);
  await page.reload();
  await registerAccount(phone, "Gil");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Notifications/ }).click();
  await page.getByText("This browser does not support notifications on this page.").waitFor();
  for (const name of ["Reload", /^System Permission/]) {
    expect(await page.getByRole("button", { name }).count()).toBe(0);
  }
});

test("a browser that blocks notifications says where to allow them", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await registerAccount(phone, "Hal");
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Notifications/ }).click();
  // This browser refuses without asking anybody.
  await page.getByRole("switch", { name: "Enable Notifications" }).click();
  const advice = page.getByText(/^This browser blocks notifications .* settings for this website/);
  await advice.waitFor();
  await page.getByRole("button", { name: /^System Permission.*Blocked/s }).click();
  await advice.waitFor();
  expect(await page.getByText(/system settings/i).count()).toBe(0);
});
