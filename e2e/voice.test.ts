import { Mp4OutputFormat, WebMOutputFormat } from "mediabunny";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { record as makeRecording } from "../server/recordingFixtures";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { breakLine, bubble, openChat } from "./chatSteps";
import { Finger } from "./finger";
import { addIphoneRules } from "./iphone";
import { sendFile } from "./mediaMessages";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let people: Correspondent[] = [];

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  const [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  people = [ann, ben];
  await ann.befriend(ben);
});
afterAll(() => Promise.all(people.map((person) => person.leave())));

async function open(
  name: string,
  other: string,
  prepare?: (page: Page) => Promise<unknown>,
  options?: Parameters<typeof app.openPhone>[0],
): Promise<Page> {
  const phone = await app.openPhone({ permissions: ["microphone"], ...options });
  if (prepare) {
    await prepare(phone.page);
    await phone.page.reload();
  }
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  await openChat(phone.page, other);
  return phone.page;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });

/** Holds until the timer shows so many seconds. */
async function record(page: Page, finger: Finger, time: string): Promise<void> {
  await finger.press(button(page, /^Hold to record/));
  await button(page, "Release to send, slide up to cancel").getByText(time).waitFor();
}

it("speaks to the other while the button is held", async () => {
  const [ann, ben] = await Promise.all([open("Ann", "Ben"), open("Ben", "Ann")]);
  const finger = await Finger.on(ann);
  await record(ann, finger, "0:01");
  await finger.slide(0, -70);
  await button(ann, "Release to cancel").waitFor();
  await finger.lift();
  await button(ann, /^Hold to record/).waitFor();

  await record(ann, finger, "0:01");
  // What is being said is not lost with the line.
  await breakLine(ann);
  await button(ann, "Release to send, slide up to cancel")
    .getByText(/0:0[3-9]/)
    .waitFor();
  await finger.lift();
  const position = ben.getByRole("slider", { name: "Voice playback position" });
  await position.waitFor();
  // What was cancelled never came.
  expect(await position.count()).toBe(1);

  await button(ben, "Play voice").click();
  await ben.getByText(/^0:01 \/ 0:0\d$/).waitFor();
  await button(ben, "Pause voice").click();
  await button(ben, "Resume voice").click();
  await ben.getByText(/^0:02 \/ 0:0\d$/).waitFor();
  // Back at rest after the end.
  await button(ben, "Play voice").waitFor();
});

/** Two voice messages of ten seconds from Ann, in Ben's chat. */
async function openLongMessages(prepare?: (page: Page) => Promise<unknown>) {
  const [ann, ben] = people as [Correspondent, Correspondent];
  // As Firefox records.
  const bytes = await makeRecording(new WebMOutputFormat(), 10, { sound: "opus" });
  const file = { contentType: "audio/webm", fileName: "voice.webm", bytes };
  for (let count = 0; count < 2; count += 1) await sendFile(ann, ben, { kind: "voice", ...file });
  const page = await open("Ben", "Ann", prepare);
  await button(page, "Play voice").last().waitFor();
  return { page, position: page.getByRole("slider", { name: "Voice playback position" }).last() };
}

it("an iPhone plays after a slow download, and from where a finger has led", async () => {
  const { page, position } = await openLongMessages(addIphoneRules);
  await page.route(/media-files|voice-playback/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await button(page, "Play voice").nth(-2).tap();
  await page.getByText(/^0:01 \//).waitFor();

  const finger = await Finger.on(page);
  await finger.press(position, 0.1);
  await finger.slide(100, 0);
  await finger.lift();
  let second = 0;
  const read = async () => {
    second = Number(await position.getAttribute("aria-valuenow"));
    return second;
  };
  await expect.poll(read).toBeGreaterThan(0);
  expect(second).toBeGreaterThan(4);
});

it("the bar moves evenly and with the finger, and a film pauses the sound", async () => {
  const [ann, ben] = people as [Correspondent, Correspondent];
  const film = { codec: "avc", width: 320, height: 180 } as const;
  const bytes = await makeRecording(new Mp4OutputFormat(), 3, { film });
  await sendFile(ann, ben, { kind: "video", contentType: "video/mp4", fileName: "a.mp4", bytes });
  const { page, position } = await openLongMessages();
  await button(page, "Play voice").last().tap();
  await page.getByText(/^0:01 \//).waitFor();
  const end = () =>
    position.evaluate((bar) => (bar.lastElementChild as Element).getBoundingClientRect().right);
  const seen = await position.evaluate(async (bar) => {
    const places: number[] = [];
    for (const start = performance.now(); performance.now() - start < 900; ) {
      await new Promise(requestAnimationFrame);
      places.push((bar.lastElementChild as Element).getBoundingClientRect().right);
    }
    return { frames: places.length, places: new Set(places).size };
  });
  expect(seen.places).toBeGreaterThan(seen.frames / 2);

  const finger = await Finger.on(page);
  await finger.press(position, 0.2);
  await finger.slide(100, 0);
  const { x, width } = (await position.boundingBox()) as { x: number; width: number };
  await expect.poll(end).toBeCloseTo(x + 0.2 * width + 100, 0);
  await finger.lift();

  await bubble(page, "Video").getByRole("button").click();
  await page.getByRole("dialog").locator("video").waitFor();
  await page.keyboard.press("Escape");
  await button(page, "Resume voice").waitFor();
});

it("records the next message while the last one is on its way, and when that has arrived", async () => {
  const page = await open("Ann", "Ben", undefined, { hasTouch: false, isMobile: false });
  let isHeld = true;
  await page.route("**/content", async (route) => {
    while (isHeld) await new Promise((resolve) => setTimeout(resolve, 50));
    await route.continue();
  });
  const sent = page.getByRole("img", { name: "Sent" });
  const said = page.getByRole("slider", { name: "Voice playback position" });
  await said.first().waitFor();
  const [sentBefore, saidBefore] = [await sent.count(), await said.count()];
  const speak = async () => {
    await button(page, /^Hold to record/).focus();
    await page.keyboard.down("Space");
    await button(page, /^Release to send/)
      .getByText(/0:0[1-9]/)
      .waitFor();
  };
  for (let count = 0; count < 2; count += 1) {
    await speak();
    await page.keyboard.up("Space");
  }
  // Whoever sees nothing of it says it again.
  await expect.poll(() => said.count()).toBe(saidBefore + 2);
  await speak();
  isHeld = false;
  await expect.poll(() => sent.count()).toBe(sentBefore + 2);
  await page.keyboard.press("v");
  await page.keyboard.up("Space");
  await expect.poll(() => said.count()).toBe(saidBefore + 3);
});

it("speaks while a key is held", async () => {
  const page = await open("Ann", "Ben");
  const said = page.getByRole("slider", { name: "Voice playback position" });
  await said.first().waitFor();
  const before = await said.count();
  const atRest = button(page, /^Hold to record/);
  const isRecording = button(page, "Release to send, slide up to cancel").getByText(/0:0[1-9]/);

  await atRest.focus();
  await page.keyboard.down("Space");
  await isRecording.waitFor();
  // A screen reader would say the seconds into the recording.
  expect(await button(page, /^Release to send/).ariaSnapshot()).not.toContain("0:0");
  await page.keyboard.press("Escape");
  await atRest.waitFor();
  await page.keyboard.up("Space");

  await page.keyboard.down("Enter");
  await page.keyboard.down("Enter");
  await isRecording.waitFor();
  await page.evaluate("document.activeElement.blur()");
  await atRest.waitFor();
  await page.keyboard.up("Enter");

  await atRest.focus();
  await page.keyboard.down("Space");
  await page.keyboard.down("Space");
  await isRecording.waitFor();
  await page.keyboard.up("Space");
  await expect.poll(() => said.count()).toBe(before + 1);
});

it("gives every stop of the tab key a name", async () => {
  const page = await open("Ann", "Ben");
  await button(page, "Play voice").first().waitFor();
  await page.getByRole("button", { name: "Emoji", exact: true }).click();
  // The stickers are being laid out behind it by now.
  await page.waitForTimeout(1000);
  await button(page, "Back").focus();
  const stop = () =>
    page.evaluate(() => {
      const { ariaLabel, role, textContent } = document.activeElement as HTMLElement;
      return { isNamed: ariaLabel !== null || role !== null, name: ariaLabel ?? textContent };
    });
  const stops: Awaited<ReturnType<typeof stop>>[] = [];
  // Once around; on its way the focus leaves the page.
  while (stops.at(-1)?.name !== "Back") {
    await page.keyboard.press("Tab");
    if (await page.evaluate("document.activeElement !== document.body")) stops.push(await stop());
  }
  expect(stops.filter(({ isNamed }) => !isNamed)).toEqual([]);
});

it("says what helps where a browser gives no microphone", async () => {
  const page = await open("Ann", "Ben");
  // As over plain HTTP at any address but this machine's.
  await page.context().clearPermissions();
  await page.evaluate("Object.defineProperty(navigator, 'mediaDevices', { value: undefined })");
  const finger = await Finger.on(page);
  await finger.press(button(page, /^Hold to record/));
  const notice = page.getByText("Recording could not start. Check your microphone");
  await notice.waitFor();
  await finger.lift();

  // Whoever comes back to the chat is not told again.
  await notice.waitFor({ state: "detached" });
  await button(page, "Chat Info").click();
  await page.getByText("Friend on this server").waitFor();
  await page.goBack();
  await button(page, "Chat Info").click({ trial: true });
  await page.waitForTimeout(500);
  expect(await notice.count()).toBe(0);
});
