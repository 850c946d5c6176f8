import { randomUUID } from "node:crypto";
import { afterEach, expect, test } from "vitest";
import { MAX_ANNOUNCEMENT_LENGTH, MAX_TEXT_LENGTH } from "../core/kernel/limits";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, openChat, send } from "./chatSteps";
import { openGroupProfile } from "./groupSteps";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let people: Correspondent[] = [];
afterEach(async () => {
  for (const person of people) await person.leave();
  people = [];
});

/** Much more than a busy machine needs, and much less than these texts took: half a minute and more. */
const ANSWER_MS = 8000;

/** Marks, a script without blanks, and words between blanks. */
const TEXTS = ["。", "က", "ب "].map((letters) => letters.repeat(MAX_TEXT_LENGTH / letters.length));

test("the page answers at once, whatever letters fill a message or an announcement", async () => {
  const join = (name: string) => Correspondent.register(app.server.origin, name);
  people = await Promise.all([join("Ann"), join("Eve")]);
  const [ann, eve] = people as [Correspondent, Correspondent];
  await eve.befriend(ann);
  const groupInfo = { groupID: randomUUID(), groupName: "Choir", groupType: 2, ex: "" };
  const { groupID } = await ann.im.createGroup({ memberUserIDs: [eve.id], groupInfo });
  const phone = await app.openPhone();
  const { page } = phone;
  page.setDefaultTimeout(ANSWER_MS);
  await enterServer(phone);
  await signIn(phone, ann.auth.user.username);
  await untilSignedIn(phone);
  await openChat(page, "Choir");

  for (const [index, text] of TEXTS.entries()) {
    const message = await eve.im.createTextMessage(text);
    await eve.im.sendMessage({ recvID: "", groupID, message });
    await send(page, `Well ${index}`);
    await bubble(page, `Well ${index}`).waitFor();
  }

  const notification = "「".repeat(MAX_ANNOUNCEMENT_LENGTH);
  await ann.im.setGroupInfo({ groupID, notification });
  await page.getByRole("button", { name: "Back" }).click();
  await openGroupProfile(page, "Choir");
  const announcement = page.getByText("「「「").first();
  // A held finger selects it, as a short one.
  expect(await announcement.evaluate((text) => getComputedStyle(text).userSelect)).toBe("text");
  await page.getByRole("button", { name: "Manage" }).click();
  await page.getByRole("button", { name: /^Edit Group Info/ }).click();
  expect(await page.getByLabel("Announcement").inputValue()).toBe(notification);
  await page.getByRole("button", { name: "Back" }).last().click();
});
