import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, openChat } from "./chatSteps";
import { Finger } from "./finger";
import { sendFile, sendPicture } from "./mediaMessages";
import { enterServer, signIn, untilSignedIn } from "./steps";

const DAY_MS = 86_400_000;

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  await sendPicture(ben, ann, await photo());
  await sendFile(ben, ann, {
    kind: "file",
    contentType: "application/octet-stream",
    fileName: "Plan.pdf",
    bytes: Buffer.from("%PDF-1.4"),
  });
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));

const photo = () =>
  sharp({ create: { width: 900, height: 600, channels: 3, background: "#3a7" } })
    .jpeg()
    .toBuffer();

async function enter(phone: Phone): Promise<void> {
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
}

it.each([
  ["5 seconds slow", -5000],
  ["a minute fast", 60_000],
  ["a day fast", DAY_MS],
])("photos, voices and files come and go on a device whose clock is %s", async (_, lead) => {
  const phone = await app.openPhone({ permissions: ["microphone"] });
  const { page } = phone;
  await page.addInitScript((ms) => {
    const now = Date.now.bind(Date);
    Date.now = () => now() + ms;
    window.Date = new Proxy(Date, {
      construct: (date, given) => Reflect.construct(date, given.length > 0 ? given : [Date.now()]),
    });
  }, lead);
  await page.reload();
  await enter(phone);
  await openChat(page, "Ben");
  const button = (name: string | RegExp) => page.getByRole("button", { name }).last();

  const picture = bubble(page, "Photo").locator("img").first();
  await expect
    .poll(() => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth))
    .toBe(900);
  await bubble(page, "Plan.pdf").getByRole("button").click();
  await Promise.all([page.waitForEvent("download"), button("Export File").click()]);
  await button("Back").click();

  const benHears = () => new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
  const photoArrives = benHears();
  await button("Attachment").click();
  const [chooser] = await Promise.all([
    page.waitForEvent("filechooser"),
    button("Choose Photo").click(),
  ]);
  await chooser.setFiles({ name: "a.jpg", mimeType: "image/jpeg", buffer: await photo() });
  await photoArrives;

  const voiceArrives = benHears();
  const finger = await Finger.on(page);
  await finger.press(button(/^Hold to record/));
  await button("Release to send, slide up to cancel").getByText("0:01").waitFor();
  await finger.lift();
  await voiceArrives;
  await button("Play voice").click();
  await button("Pause voice").waitFor();
});

it("from midnight on yesterday's messages show their date", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await page.clock.install();
  await page.reload();
  await enter(phone);
  const chat = page.getByRole("button", { name: /^Ben,/ });
  await chat.getByText(/^\d+:\d\d/).waitFor();
  await page.clock.fastForward(DAY_MS);
  await chat.getByText(/^\d+\/\d+$/).waitFor();
});

it("the dates of an open chat heed the turn of the year", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  const year = new Date().getFullYear();
  await page.clock.install({ time: new Date(year - 1, 11, 31, 23, 55) });
  await page.reload();
  await enter(phone);
  await openChat(page, "Ben");
  const day = page.getByRole("button", { name: new RegExp(`, ${year}$`) }).first();
  await day.waitFor();
  await page.clock.fastForward("10:00");
  await day.waitFor({ state: "detached" });
});
