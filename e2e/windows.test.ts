import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { openGroupProfile } from "./groupSteps";
import { turnTo, untilShown } from "./notificationSteps";
import { enterServer, PASSWORD, registerAccount, signIn, signOut, untilSignedIn } from "./steps";

const app = withApp();

const KEEP = "Keep Device Signed In for Notifications";
const picker = (page: Page) => page.getByRole("button", { name: "Continue", exact: true });
const toggle = (page: Page, name: string) => page.getByRole("switch", { name });

/** Another window of the same browser. */
async function openWindow({ page }: Phone): Promise<Phone> {
  const next = await page.context().newPage();
  await next.goto(app.server.origin);
  return { page: next, errors: [] };
}

async function openNotificationSettings({ page }: Phone): Promise<void> {
  await page.bringToFront();
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Notifications/ }).click();
}

/** From the settings of notifications. */
async function turn({ page }: Phone, name: string, on: boolean): Promise<void> {
  await toggle(page, name).click();
  await expect.poll(() => toggle(page, name).isChecked()).toBe(on);
}

async function keepSignedIn(phone: Phone): Promise<void> {
  await openNotificationSettings(phone);
  await turn(phone, KEEP, true);
}

test("a browser that keeps the sign-in opens the chats in every new tab, and else in its own", async () => {
  const phone = await app.openPhone();
  await registerAccount(phone, "Ann Reed");
  await keepSignedIn(phone);
  const other = await openWindow(phone);
  await untilSignedIn(other);
  await openNotificationSettings(other);
  expect(await toggle(other.page, KEEP).isChecked()).toBe(true);
  await turn(other, KEEP, false);
  await picker((await openWindow(phone)).page).waitFor();
  for (const each of [phone, other]) {
    await each.page.reload();
    await untilSignedIn(each);
  }
});

test("whoever signs in beside a kept account leaves it kept", async () => {
  const phone = await app.openPhone();
  const other = await openWindow(phone);
  await picker(other.page).waitFor();
  await registerAccount(phone, "Bea Reed");
  await keepSignedIn(phone);
  await registerAccount(other, "Bob Reed");
  await other.page.reload();
  for (const [each, name] of [
    [await openWindow(phone), "Bea Reed"],
    [other, "Bob Reed"],
  ] as const) {
    await each.page.getByRole("tab", { name: /^Settings/ }).click();
    await each.page.getByText(name).first().waitFor();
  }
});

test("the form of a server leads back to a kept sign-in that could not be confirmed", async () => {
  const phone = await app.openPhone();
  await registerAccount(phone, "Kim Reed");
  await keepSignedIn(phone);
  const context = phone.page.context();
  await context.route(/auth\/me/, (route) => route.abort());
  const other = await openWindow(phone);
  await enterServer(other);
  await other.page.getByText(/connection is back, or sign in again\.$/).waitFor();
  await context.unroute(/auth\/me/);
  await other.page.getByRole("button", { name: "Retry Sign-In" }).click();
  await untilSignedIn(other);
});

test("signing out works while the app still connects", async () => {
  const phone = await app.openPhone();
  await phone.page.routeWebSocket(/./, () => undefined);
  await registerAccount(phone, "Cal Reed");
  await signOut(phone);
  await enterServer(phone);
  await signIn(phone, "Cal Reed");
  await untilSignedIn(phone);
  await phone.page.reload();
  await untilSignedIn(phone);
  await signOut(phone);
});

test("signing out ends the account in every window, and no other", async () => {
  const phone = await app.openPhone();
  const [same, different] = [await openWindow(phone), await openWindow(phone)];
  await registerAccount(phone, "Dee Reed");
  await enterServer(same);
  await signIn(same, "Dee Reed");
  await untilSignedIn(same);
  await registerAccount(different, "Dan Reed");
  await keepSignedIn(phone);
  const restored = await openWindow(phone);
  await untilSignedIn(restored);

  await phone.page.bringToFront();
  await phone.page.getByRole("button", { name: "Back" }).click();
  await signOut(phone);
  for (const { page } of [same, restored]) {
    await picker(page).waitFor({ timeout: 1000 });
    expect(await page.getByText(/expired|unconfirmed/).count()).toBe(0);
  }
  await untilSignedIn(different);
});

test("what is switched off in one window no other one shows, nor another browser in front", async () => {
  const { origin } = app.server;
  const [me, ann] = (await Promise.all(
    ["Eve Reed", "Eli Reed"].map((name) => Correspondent.register(origin, name)),
  )) as [Correspondent, Correspondent];
  await me.befriend(ann);
  await me.api.changeAccountPreference({ section: "notifications", key: "preview", value: true });
  const enter = async (phone: Phone) => {
    const preferences = phone.page.waitForResponse(/preferences/);
    await enterServer(phone);
    await signIn(phone, me.name);
    await preferences;
    await phone.page.getByRole("button", { name: /^Eli / }).waitFor();
  };
  const permissions = ["notifications"];
  const [phone, elsewhere] = [
    await app.openPhone({ permissions }),
    await app.openPhone({ permissions }),
  ];
  const second = await openWindow(phone);
  for (const each of [phone, second, elsewhere]) await enter(each);
  await turnTo(elsewhere.page, "hidden");

  await openNotificationSettings(phone);
  await turn(phone, "Message preview", false);
  await phone.page.waitForTimeout(500);
  await phone.page.close();
  await ann.write(me, "For your eyes only");
  await untilShown(second.page, ["Pelio Chat: You have a new message"]);

  await untilShown(elsewhere.page, ["Eli Reed: For your eyes only"]);
  await turnTo(elsewhere.page, "visible");
  await untilShown(elsewhere.page, []);
});

test("notifications stay until the last sign-in to the account has ended", async () => {
  const { origin } = app.server;
  const [me, ann] = (await Promise.all(
    ["Hal Reed", "Hue Reed"].map((name) => Correspondent.register(origin, name)),
  )) as [Correspondent, Correspondent];
  await me.befriend(ann);
  const phone = await app.openPhone({ permissions: ["notifications"] });
  const second = await openWindow(phone);
  const password = ({ page }: Phone) => page.getByLabel("Password", { exact: true }).waitFor();
  const enter = async (each: Phone) => {
    const preferences = each.page.waitForResponse(/preferences/);
    await signIn(each, me.name);
    await preferences;
    await each.page.getByRole("button", { name: /^Hue / }).waitFor();
  };
  for (const each of [phone, second]) {
    await enterServer(each);
    await enter(each);
  }
  const told = ["Pelio Chat: You have a new message"];
  await ann.write(me, "Are you there?");
  await untilShown(second.page, told);
  const { items } = await me.api.listDevices({ limit: 10 });
  // The newest stands first, and the test's own last.
  await me.api.revokeDevice(items[1]?.id ?? "");
  await password(phone);
  await phone.page.waitForTimeout(500);
  await untilShown(second.page, told);

  await enter(phone);
  await me.api.changePassword({ currentPassword: PASSWORD, newPassword: `${PASSWORD}!` });
  for (const each of [phone, second]) await password(each);
  await untilShown(second.page, []);
});

test("the notification of a friend request goes with the answer", async () => {
  const [me, fin, flo] = (await Promise.all(
    ["Fay Reed", "Fin Reed", "Flo Reed"].map((name) =>
      Correspondent.register(app.server.origin, name),
    ),
  )) as [Correspondent, Correspondent, Correspondent];
  const phone = await app.openPhone({ permissions: ["notifications"] });
  const { page } = phone;
  const preferences = page.waitForResponse(/preferences/);
  await enterServer(phone);
  await signIn(phone, me.name);
  await preferences;
  await page.getByText("No Chats").waitFor();
  const request = "Pelio Chat: You have a new friend request";
  for (const asker of [fin, flo]) await asker.im.addFriend({ toUserID: me.id, reqMsg: "" });
  await untilShown(page, [request, request]);

  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await page.getByRole("button", { name: /^Friend Requests/ }).click();
  const accept = page.getByRole("button", { name: "Accept" });
  await accept.first().click();
  await untilShown(page, [request]);
  await accept.click();
  await untilShown(page, []);
});

test("the notification of a request to join a group goes with the answer from elsewhere", async () => {
  const [me, gil, gus, gwen] = (await Promise.all(
    ["Gia Reed", "Gil Reed", "Gus Reed", "Gwen Reed"].map((name) =>
      Correspondent.register(app.server.origin, name),
    ),
  )) as [Correspondent, Correspondent, Correspondent, Correspondent];
  const groupID = "1000000012";
  const groupInfo = { groupID, groupName: "Crew", groupType: 2, ex: "" };
  await me.im.createGroup({ memberUserIDs: [], groupInfo });
  const phone = await app.openPhone({ permissions: ["notifications"] });
  const { page } = phone;
  const preferences = page.waitForResponse(/preferences/);
  await enterServer(phone);
  await signIn(phone, me.name);
  await preferences;
  await page.getByRole("button", { name: /^Crew,/ }).waitFor();
  const request = "Pelio Chat: New group join request";
  for (const asker of [gil, gus, gwen]) {
    await asker.im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" });
  }
  await untilShown(page, [request, request, request]);

  await me.im.refuseGroupApplication({ groupID, fromUserID: gil.id, handleMsg: "" });
  await untilShown(page, [request, request]);
  // Those that can't be looked up may still wait.
  const lookUp = "**/get_specified_user_group_request_info";
  let failures = 0;
  await page.route(lookUp, (route) => {
    failures += 1;
    return route.abort();
  });
  await me.im.acceptGroupApplication({ groupID, fromUserID: gus.id, handleMsg: "" });
  await expect.poll(() => failures).toBeGreaterThan(1);
  await page.waitForTimeout(500);
  await untilShown(page, [request, request]);
  await page.unroute(lookUp);
  await me.im.refuseGroupApplication({ groupID, fromUserID: gwen.id, handleMsg: "" });
  await untilShown(page, []);
});

test("what was changed on another device shows once one comes back to this one", async () => {
  const [me, friend] = (await Promise.all(
    ["Ida Reed", "Ian Reed"].map((name) => Correspondent.register(app.server.origin, name)),
  )) as [Correspondent, Correspondent];
  await me.befriend(friend);
  const groupID = randomUUID();
  const groupInfo = { groupID, groupName: "Boat club", groupType: 2, ex: "" };
  await me.im.createGroup({ memberUserIDs: [friend.id], groupInfo });
  const phone = await app.openPhone();
  const { page } = phone;
  // Its window stands in sight all the while.
  const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await enterServer(phone);
  await signIn(phone, me.name);
  await page.getByRole("button", { name: /^Ian Reed, / }).waitFor();
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Ida Reed, / }).waitFor();

  await me.api.updateProfile({ username: me.auth.user.username, displayName: "Ida Moor" });
  await me.api.updateChatOrganization({
    requestId: randomUUID(),
    expectedRevision: 0,
    change: { type: "set-note", target: { kind: "user", id: friend.id }, label: "Neighbour" },
  });
  await comeBack();
  await page.getByRole("button", { name: /^Ida Moor, / }).waitFor();
  await page.getByRole("tab", { name: /^Chats/ }).click();
  await page.getByRole("button", { name: /^Neighbour, / }).waitFor();

  await openGroupProfile(page, "Boat club");
  const isPublic = page.getByRole("switch", { name: "Public group" });
  await expect.poll(() => isPublic.isEnabled()).toBe(true);
  await me.api.setGroupVisibility({
    ...(await me.api.getGroupVisibility(groupID)),
    isPublic: true,
  });
  await comeBack();
  await expect.poll(() => isPublic.isChecked()).toBe(true);

  // What is wanted may stand there by now: nothing has failed.
  await me.api.setGroupVisibility({
    ...(await me.api.getGroupVisibility(groupID)),
    isPublic: false,
  });
  await isPublic.click();
  await page.getByText("Saved", { exact: true }).waitFor();
  expect(await isPublic.isChecked()).toBe(false);

  // The click that brings the window to the front counts, too.
  await page.evaluate(() => {
    const comeBack = () => window.dispatchEvent(new Event("focus"));
    addEventListener("pointerdown", comeBack, { capture: true, once: true });
  });
  await isPublic.click({ delay: 70 });
  await expect.poll(async () => (await me.api.getGroupVisibility(groupID)).isPublic).toBe(true);
  await Promise.all([me, friend].map((person) => person.leave()));
});
