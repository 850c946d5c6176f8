import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, composer, openChat } from "./chatSteps";
import { Finger } from "./finger";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let people: Correspondent[] = [];

beforeAll(async () => {
  const { origin } = app.server;
  people = await Promise.all(
    ["Ada", "Bob", "Cleo", "Abel"].map((name) => Correspondent.register(origin, name)),
  );
});
afterAll(() => Promise.all(people.map((person) => person.leave())));

test("a finger on a row meets that row, whatever comes in while it rests there", async () => {
  const [ada, bob, cleo] = people as [Correspondent, Correspondent, Correspondent];
  await bob.befriend(ada);
  await cleo.befriend(ada);
  await cleo.write(ada, "Hello");
  for (let count = 1; count <= 20; count += 1) await bob.write(ada, `Stroke ${count}`);
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, ada.name);
  await untilSignedIn(phone);
  const finger = await Finger.on(page);

  // Bob's chat would move down and make place for Cleo's.
  await finger.press(page.getByRole("button", { name: /^Bob,/ }));
  await cleo.write(ada, "Are you there?");
  await page
    .getByRole("tab", { name: /^Chats/ })
    .getByText("22")
    .waitFor();
  await finger.lift();

  // The list would move up, and take the message from under the finger.
  const last = bubble(page, "Stroke 20");
  await last.waitFor();
  await finger.press(last);
  await bob.write(ada, "Stroke 21");
  const reply = page.getByRole("button", { name: "Reply", exact: true });
  await reply.waitFor();
  await finger.lift();
  await reply.click();
  await bubble(page, "Stroke 21").waitFor();
  await page.getByText("Reply to Bob").locator("..").getByText("Stroke 20").waitFor();
});

test("a row shows its buttons while the finger pulls it, and another one closes", async () => {
  const [ada, , , abel] = people as [Correspondent, Correspondent, Correspondent, Correspondent];
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, ada.name);
  await untilSignedIn(phone);
  const finger = await Finger.on(page);
  const remove = page.getByRole("button", { name: "Delete chat" });
  const [bobs, cleos] = ["Bob", "Cleo"].map((name) =>
    page.getByRole("button", { name: new RegExp(`^${name},`) }),
  ) as [Locator, Locator];
  await finger.press(bobs);
  await finger.slide(-40, 0);
  await remove.waitFor();
  await finger.slide(-110, 0);
  await finger.lift();
  await finger.press(cleos);
  await finger.slide(-40, 0);
  await expect.poll(() => place(remove)).toBe(await place(cleos));
  await finger.lift();

  // Abel comes before all others, with a caption of his own.
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  const cleo = page.getByRole("button", { name: "Cleo", exact: true });
  await finger.press(cleo);
  const before = await place(cleo);
  await abel.befriend(ada);
  await abel.write(ada, "Hello");
  const chats = page.getByRole("tab", { name: /^Chats/ });
  await chats.getByText("3").waitFor();
  expect(await place(cleo)).toBe(before);
  await finger.lift();
});

test("another chat opens while the last one still slides away", async () => {
  const [ada] = people as [Correspondent];
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, ada.name);
  await untilSignedIn(phone);
  const cleos = page.getByRole("button", { name: /^Cleo,/ });
  const box = await cleos.boundingBox();
  await openChat(page, "Bob");
  await page.getByRole("button", { name: "Back" }).tap();
  await cleos.waitFor();
  await page.touchscreen.tap((box?.x ?? 0) + 150, (box?.y ?? 0) + 30);
  await bubble(page, "Are you there?").waitFor();
  await composer(page).waitFor();
});

test("whoever taps on and on presses nothing on the page that the first tap brings in", async () => {
  const phone = await app.openPhone({ reducedMotion: "reduce" });
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, (people[0] as Correspondent).name);
  await untilSignedIn(phone);
  await page.getByRole("tab", { name: /^Settings/ }).click();
  const finger = await Finger.on(page);
  const next = page.getByRole("button", { name: "Change Password" });
  await finger.tapQuickly(page.getByRole("button", { name: /^Privacy & Security/ }), next, 4);
  await next.click();
  await page.getByLabel("Current Password").waitFor();
});

test("quick taps press two controls that lie side by side", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, (people[0] as Correspondent).name);
  await untilSignedIn(phone);
  const contacts = page.getByRole("tab", { name: /^Contacts/ });
  const { x = 0, y = 0 } = (await contacts.boundingBox()) ?? {};
  for (const side of [-5, 5]) await page.touchscreen.tap(x + side, y + 20);
  await contacts.and(page.getByRole("tab", { selected: true })).waitFor();
});

const place = async (row: Locator) => (await row.boundingBox())?.y;
