import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, expect, test } from "vitest";
import { contactQrPayload } from "../core/social/contacts/contactQr";
import { qrImage } from "../mobile/contacts/sharing/qrImage";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble } from "./chatSteps";
import { tap, untilShown } from "./notificationSteps";
import { settled } from "./settled";
import { withSlowLine } from "./slowLine";
import { enterServer, registerAccount, signIn, untilSignedIn } from "./steps";

/** What the camera of the phones sees. */
const view = join(await mkdtemp(join(tmpdir(), "pelio-camera-")), "view.mjpeg");
afterAll(() => rm(join(view, ".."), { recursive: true, force: true }));
const app = withApp({ cameraFile: view });

const button = ({ page }: Phone, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

const showToCamera = async (picture: Buffer) =>
  writeFile(
    view,
    await sharp(picture)
      .resize(640, 480, { fit: "contain", background: "#fff" })
      .jpeg({ quality: 95 })
      .toBuffer(),
  );

async function enter(name: string, permission = "camera"): Promise<Phone> {
  const phone = await app.openPhone({ permissions: [permission] });
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  return phone;
}

test("one person shows the own code, another scans it and asks to be friends", async () => {
  const ann = await app.openPhone();
  await registerAccount(ann, "Ann Lee");
  await ann.page.getByRole("tab", { name: /^Settings/ }).click();
  await button(ann, "My QR Code").click();
  const code = ann.page.getByRole("img", { name: "My Pelio Chat contact QR code" });
  await code.waitFor();
  await settled(() => code.boundingBox());
  const own = await code.screenshot();
  const download = ann.page.waitForEvent("download");
  await button(ann, "Share QR Code").click();
  expect((await download).suggestedFilename()).toMatch(/^velmar-contact-qr-.*\.gif$/);

  const ben = await app.openPhone({ permissions: ["camera"] });
  await registerAccount(ben, "Ben Ode");
  await ben.page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(ben, "Add Friend").click();
  const foreign = qrImage("https://example.org")?.split(",")[1] ?? "";
  await showToCamera(Buffer.from(foreign, "base64"));
  await button(ben, "Scan QR Code").click();
  await ben.page.getByText(/^This is not a valid Pelio Chat/).waitFor();
  await showToCamera(own);
  await button(ben, "Scan Again").click();
  await button(ben, "Send Friend Request").click();
  await ben.page.getByText(/^Friend request submitted/).waitFor();
});

test("a notification leads away from a half-done page, which is fresh afterwards", async () => {
  const [fay, gil] = await Promise.all(
    ["Fay Hill", "Gil Hill"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  if (!fay || !gil) throw new Error("Nobody there");
  await gil.befriend(fay);
  const groupInfo = { groupID: "1000000011", groupName: "Hills", groupType: 2, ex: "" };
  await fay.im.createGroup({ memberUserIDs: [gil.id], groupInfo });
  const phone = await enter("Fay Hill", "notifications");
  const { page } = phone;
  const leadAway = async (text: string) => {
    await gil.write(fay, text);
    await untilShown(page, ["Pelio Chat: You have a new message"]);
    await tap(page, "You have a new message");
    await bubble(page, text).waitFor();
  };

  // The first look-up never ends.
  let lookups = 0;
  await page.route("**/by-username/**", (route) => {
    lookups += 1;
    return lookups === 1 ? undefined : route.continue();
  });
  const { instanceId } = await gil.api.discover();
  const { id, username } = gil.auth.user;
  const code =
    qrImage(
      contactQrPayload({ server: app.server.origin, instanceId, userId: id, username }),
    )?.split(",")[1] ?? "";
  await showToCamera(Buffer.from(code, "base64"));
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(phone, "Add Friend").click();
  await button(phone, "Scan QR Code").click();
  // Refused at first, then allowed in the browser's own settings.
  await page.getByText(/^Camera unavailable/).waitFor();
  await page.context().grantPermissions(["camera", "notifications"]);
  await expect.poll(() => lookups).toBe(1);
  await leadAway("One moment");
  await button(phone, "Back").click();
  await button(phone, "Send Message").waitFor();
  expect(lookups).toBe(2);
  await button(phone, "Back").click();
  await button(phone, "Back").click();

  await button(phone, /^Groups/).click();
  await button(phone, /^Hills/).click();
  await button(phone, "Share group").click();
  await button(phone, "Share invite link").click();
  await page.getByRole("checkbox", { name: "Gil Hill" }).click();
  await leadAway("Look at this");
  await button(phone, "Back").click();
  await button(phone, "Share invite link").click();
  await button(phone, "Send (0)").waitFor();
});

test("a contact is sent into chats; a person is blocked, and unblocked from the list", async () => {
  const people = await Promise.all(
    ["Cat Moor", "Dan Moor", "Eve Moor"].map((name) =>
      Correspondent.register(app.server.origin, name),
    ),
  );
  const [cat, dan, eve] = people as [Correspondent, Correspondent, Correspondent];
  await dan.befriend(cat);
  await eve.befriend(cat);
  const phone = await enter("Cat Moor");
  const { page } = phone;
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(phone, "Dan Moor").click();
  await button(phone, "Share").click();
  await page.getByRole("checkbox", { name: "Eve Moor" }).click();
  await button(phone, "Send (1)").click();
  await button(phone, "Share").waitFor();

  // Whoever sends a card can write any name on it.
  const other = await enter("Eve Moor");
  await button(other, /^Cat Moor,/).click();
  await button(other, /^Dan Moor/).click();
  await other.page.getByText("Unverified chat title: Dan Moor").waitFor();

  await button(phone, "More").click();
  await page
    .getByRole("dialog", { name: "More" })
    .getByRole("button", { name: "Block User" })
    .click();
  await page.getByRole("dialog").getByRole("button", { name: "Block User" }).click();
  await page.getByText("Blocked", { exact: true }).waitFor();
  await button(phone, "Back").click();
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await button(phone, /^Privacy & Security/).click();
  await button(phone, "Blocked Users").click();
  await button(phone, "Unblock").click();
  await page.getByText("No Blocked Users").waitFor();
  await Promise.all(people.map((person) => person.leave()));
});

test("what is being sent to several chats reaches all of them, also when the page is left", async () => {
  const names = ["Fay Moor", "Gus Moor", "Hal Moor", "Ida Moor"];
  const people = await Promise.all(
    names.map((name) => Correspondent.register(app.server.origin, name)),
  );
  const [fay, ...friends] = people as [Correspondent, ...Correspondent[]];
  for (const friend of friends) await friend.befriend(fay);
  const groupInfo = { groupID: "1000000012", groupName: "Moors", groupType: 2, ex: "" };
  await fay.im.createGroup({ memberUserIDs: [], groupInfo });
  const untilAllHave = async (link: string) => {
    for (const { im } of friends) {
      const latest = async () =>
        (await im.getOneConversation({ sourceID: fay.id, sessionType: 1 })).latestMsg;
      await expect.poll(latest).toContain(link);
    }
  };
  const phone = await app.openPhone();
  const { page } = phone;
  await withSlowLine(page, 800);
  await enterServer(phone);
  await signIn(phone, fay.name);
  await untilSignedIn(phone);
  const sendToAll = async () => {
    const sendButton = button(phone, /^Send/);
    const place = await settled(() => sendButton.boundingBox());
    for (const { name } of friends) {
      await page.getByPlaceholder(/^Search chats/).fill(name);
      await page.getByRole("checkbox", { name }).click();
    }
    // Whoever was chosen in another search is still in sight.
    await expect.poll(() => page.getByRole("checkbox", { checked: true }).count()).toBe(3);
    expect(await settled(() => sendButton.boundingBox())).toEqual(place);
    await button(phone, "Send (3)").click();
  };

  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(phone, "Gus Moor").click();
  await button(phone, "Share").click();
  await sendToAll();
  await button(phone, "Back").last().click();
  await untilAllHave("velmar-chat://contact?");

  await button(phone, "Back").click();
  await button(phone, /^Groups/).click();
  await button(phone, /^Moors/).click();
  await button(phone, "Share group").click();
  const share = button(phone, "Share invite link");
  await share.click();
  await sendToAll();
  await page.getByText("Shared", { exact: true }).first().waitFor();
  await page.context().setOffline(true);
  await expect.poll(() => share.isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
  await page.getByRole("checkbox").first().waitFor({ state: "detached" });
  await page.context().setOffline(false);
  await untilAllHave("velmar-chat://group?");
  await Promise.all(people.map((person) => person.leave()));
});
