import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, expect, test } from "vitest";
import { qrImage } from "../mobile/contacts/sharing/qrImage";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { settled } from "./settled";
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

async function enter(name: string): Promise<Phone> {
  const phone = await app.openPhone({ permissions: ["camera"] });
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
