import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, composer } from "./chatSteps";
import { enterServer, signIn, signOut, untilSignedIn } from "./steps";

const app = withApp();

/** What the browser shows, in the order of its coming. */
async function shown(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const worker = await navigator.serviceWorker.getRegistration("/");
    // The app takes this lock too: listed while it is being shown, a notification may be lost.
    const list = () => worker?.getNotifications() ?? [];
    const notifications: Notification[] = await navigator.locks.request("notifications", list);
    return notifications.map(({ title, body }) => `${title}: ${body}`);
  });
}

const untilShown = (page: Page, texts: string[]) =>
  expect.poll(() => shown(page), { timeout: 15_000 }).toEqual(texts);

/** A press on the notification, as the browser would report it. */
async function tap(page: Page, text: string): Promise<void> {
  const [worker] = page.context().serviceWorkers();
  await worker?.evaluate(async (body) => {
    const scope = self as unknown as ServiceWorkerGlobalScopeLike;
    const shown = await scope.registration.getNotifications();
    const notification = shown.find((one) => one.body === body);
    scope.dispatchEvent(new scope.NotificationEvent("notificationclick", { notification }));
  }, text);
}

interface ServiceWorkerGlobalScopeLike extends EventTarget {
  readonly registration: ServiceWorkerRegistration;
  readonly NotificationEvent: new (type: string, init: object) => Event;
}

/** Somebody with two friends, signed in where notifications are allowed. */
async function signedIn(trip: string) {
  const names = ["Me", "Ann", "Ben"].map((name) => `${name} ${trip}`);
  const [me, ann, ben] = await Promise.all(
    names.map((name) => Correspondent.register(app.server.origin, name)),
  );
  if (!me || !ann || !ben) throw new Error("Nobody there");
  await me.befriend(ann);
  await me.befriend(ben);
  await me.api.changeAccountPreference({ section: "notifications", key: "preview", value: true });
  const phone = await app.openPhone({ permissions: ["notifications"] });
  await enterServer(phone);
  // Until they are known nothing notifies.
  const preferences = phone.page.waitForResponse(/preferences/);
  await signIn(phone, me.name);
  await untilSignedIn(phone);
  await preferences;
  await phone.page.getByRole("button", { name: /^Ben / }).waitFor();
  return { me, ann, ben, phone, page: phone.page };
}

/** Another tab in front of the app, or the app in front again. */
async function turnTo(page: Page, state: "hidden" | "visible"): Promise<void> {
  await page.evaluate((value) => {
    Object.defineProperty(document, "visibilityState", { value, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
  }, state);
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

test("what came while the connection was away notifies afterwards, in groups too", async () => {
  const { me, ann, ben, page } = await signedIn("B");
  const groupID = "1000000009";
  const groupInfo = { groupID, groupName: "Boat", groupType: 2, ex: "" };
  await ann.befriend(ben);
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
  await expect
    .poll(async () => (await shown(page)).sort(), { timeout: 15_000 })
    .toEqual([...missed, "Boat: Before"].sort());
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
