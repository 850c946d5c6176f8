import { Mp4OutputFormat, WebMOutputFormat } from "mediabunny";
import type { Page, Route } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { record } from "../server/recordingFixtures";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, composer, openChat } from "./chatSteps";
import { moveFingers } from "./fingers";
import { countAddresses, heldAddresses } from "./heldAddresses";
import { addIphoneRules } from "./iphone";
import { sendFile, sendPicture } from "./mediaMessages";
import { settled } from "./settled";
import { enterServer, signIn, signOut, untilSignedIn } from "./steps";
import { storedTexts } from "./storedTexts";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));

async function openAnn(prepare?: (page: Page) => Promise<unknown>): Promise<Phone> {
  const phone = await app.openPhone();
  if (prepare) {
    await prepare(phone.page);
    await phone.page.reload();
  }
  await phone.page.evaluate(countAddresses);
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  await openChat(phone.page, "Ben");
  return phone;
}

const photo = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "#3a7" } })
    .jpeg()
    .toBuffer();

const viewer = (page: Page) => page.getByRole("dialog");
const press = (page: Page, name: string) =>
  viewer(page).getByRole("button", { name, exact: true }).click();
const closed = (page: Page) => viewer(page).waitFor({ state: "detached" });

it("a picture is there at once, and opens to be looked at closely", async () => {
  await sendPicture(ben, ann, await photo(1200, 900));
  const phone = await openAnn();
  const { page } = phone;
  const picture = bubble(page, "Photo").getByRole("button");
  const drawn = picture.locator("img").first();
  await expect
    .poll(() => drawn.evaluate((image) => (image as HTMLImageElement).naturalWidth))
    .toBe(1200);
  const before = await heldAddresses(page);

  await picture.click();
  const view = viewer(page).getByRole("slider", { name: "Image viewer" });
  await view.locator("img").waitFor();
  const zoom = () => view.getAttribute("aria-valuetext");
  await moveFingers(
    page,
    [
      [180, 420],
      [100, 420],
    ],
    [
      [220, 420],
      [300, 420],
    ],
  );
  await expect.poll(zoom).toBe("Zoom 400%");
  // A zoomed picture is moved by a finger, not swiped away.
  await moveFingers(page, [
    [200, 300],
    [200, 600],
  ]);
  expect(await zoom()).toBe("Zoom 400%");
  await view.press("0");
  expect(await zoom()).toBe("Zoom 100%");

  const [saved] = await Promise.all([page.waitForEvent("download"), press(page, "Save to device")]);
  expect(saved.suggestedFilename()).toMatch(/^Pelio Chat-\d+\.webp$/);
  await viewer(page).getByText("Saved to device.").waitFor();

  await moveFingers(page, [
    [200, 300],
    [200, 340],
  ]);
  await page.waitForTimeout(400);
  expect(await viewer(page).count()).toBe(1);
  await moveFingers(page, [
    [200, 300],
    [200, 460],
  ]);
  await closed(page);
  // The saved copy goes when the browser has surely read it.
  expect(await heldAddresses(page)).toBe(before + 1);

  expect(await storedTexts(page)).toContain("chat-previews-v1/");
  await page.getByRole("button", { name: "Back" }).click();
  await signOut(phone);
  await expect.poll(() => storedTexts(page)).not.toContain("chat-previews-v1/");
  expect(phone.errors.filter((error) => !error.includes("404"))).toEqual([]);
});

it("what is drawn on a transparent ground is seen on white", async () => {
  const drawing = `<svg width="300" height="200"><circle cx="150" cy="100" r="20"/></svg>`;
  const png = await sharp(Buffer.from(drawing)).png().toBuffer();
  await sendPicture(ben, ann, png, { contentType: "image/png" });
  const { page } = await openAnn();
  await page.emulateMedia({ colorScheme: "dark" });
  const picture = bubble(page, "Photo").getByRole("button");
  const ground = async () => {
    const pixels = await sharp(await picture.screenshot()).extract({
      left: 40,
      top: 60,
      width: 1,
      height: 1,
    });
    return [...(await pixels.removeAlpha().raw().toBuffer())];
  };
  await expect.poll(ground).toEqual([255, 255, 255]);
});

it("a chat stays where it is while a picture is looked at, also one that lies half in sight", async () => {
  await sendPicture(ben, ann, await photo(900, 1200));
  await ben.write(ann, "Our new door");
  const { page } = await openAnn();
  await page.setViewportSize({ width: 390, height: 400 });
  const picture = bubble(page, "Photo").getByRole("button");
  const top = () => settled(async () => (await picture.boundingBox())?.y);
  const before = await top();
  expect(before).toBeLessThan(0);
  await page.touchscreen.tap(150, 150);
  await viewer(page).getByRole("slider", { name: "Image viewer" }).waitFor();
  await press(page, "Back");
  await closed(page);
  expect(await top()).toBe(before);
});

it("Escape leaves the chat open behind a picture that still fades in", async () => {
  await sendPicture(ben, ann, await photo(900, 700));
  const { page } = await openAnn();
  await page.addStyleTag({ content: "* { animation-duration: 1s !important }" });
  await bubble(page, "Photo").getByRole("button").click();
  await page.locator("[aria-modal]:not([role])").waitFor();
  await page.keyboard.press("Escape");
  await viewer(page).waitFor();
  await page.keyboard.press("Escape");
  await closed(page);
  expect(await composer(page).count()).toBe(1);
});

it("films play, and files go where the person wants them", async () => {
  const film = { codec: "avc", width: 320, height: 180 } as const;
  const bytes = await record(new Mp4OutputFormat(), 3, { film });
  await sendFile(ben, ann, { kind: "video", contentType: "video/mp4", fileName: "a.mp4", bytes });
  await sendFile(ben, ann, {
    kind: "file",
    contentType: "application/octet-stream",
    fileName: "Plan.pdf",
    bytes: Buffer.from("%PDF-1.4"),
  });
  const { page } = await openAnn();
  await bubble(page, "Video").getByRole("button").click();
  await page.waitForFunction(() => (document.querySelector("video")?.currentTime ?? 0) > 0.5);
  await page.keyboard.press("Escape");
  await closed(page);

  await bubble(page, "Plan.pdf").getByRole("button").click();
  const [file] = await Promise.all([page.waitForEvent("download"), press(page, "Export File")]);
  expect(file.suggestedFilename()).toBe("Plan.pdf");
  // Who does not wait for it gets it as well.
  await page.route(/media-files/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  const another = page.waitForEvent("download", { timeout: 15_000 });
  await press(page, "Export File");
  await press(page, "Back");
  await closed(page);
  await another;
});

it("an iPhone plays a film after one press, however slowly it comes, and one of a type that it doesn't know", async () => {
  const film = { codec: "vp8", width: 320, height: 180 } as const;
  const bytes = await record(new WebMOutputFormat(), 3, { film, sound: "opus" });
  await sendFile(ben, ann, { kind: "video", contentType: "video/webm", fileName: "c.webm", bytes });
  const { page } = await openAnn(addIphoneRules);
  await page.route(/media-files|video-playback/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  const copy = page.waitForRequest(/video-playback/);
  await bubble(page, "Video").last().getByRole("button").tap();
  await copy;
  await page.waitForFunction(() => (document.querySelector("video")?.currentTime ?? 0) > 0.5);
  await press(page, "Back");
  await closed(page);
});

it("a film whose pictures the browser can't read plays from the server's copy, or says so without a sound", async () => {
  const film = { codec: "avc", width: 320, height: 180 } as const;
  const bytes = await record(new Mp4OutputFormat(), 3, { film, sound: "aac" });
  await sendFile(ben, ann, { kind: "video", contentType: "video/mp4", fileName: "b.mp4", bytes });
  const { page } = await openAnn();
  const spoil = async (route: Route) => {
    const response = await route.fetch();
    const isFilm = response.headers()["content-type"] === "video/mp4";
    const body = (await response.body()).toString("latin1").replaceAll("avc1", "xvc1");
    await route.fulfill(isFilm ? { response, body: Buffer.from(body, "latin1") } : { response });
  };
  await page.route(/media-files/, spoil);
  await bubble(page, "Video").last().getByRole("button").click();
  await page.waitForFunction(() => {
    const player = document.querySelector("video");
    return player && player.videoWidth > 0 && player.currentTime > 0.5;
  });
  await press(page, "Back");
  await closed(page);

  await page.route(/video-playback/, spoil);
  await bubble(page, "Video").last().getByRole("button").click();
  await viewer(page).getByText("Unable to load. Tap to retry").waitFor();
  await page.waitForTimeout(500);
  expect(await page.evaluate(() => document.querySelector("video")?.currentTime)).toBe(0);
  await page.keyboard.press("Escape");
  await closed(page);
});

it("a picture that did not come is there after it was looked at", async () => {
  await sendPicture(ben, ann, await photo(640, 480));
  let isBroken = true;
  const { page } = await openAnn((page) =>
    page.route("**/access", (route) => (isBroken ? route.abort() : route.continue())),
  );
  const newest = bubble(page, "Photo");
  await newest.getByText("Reload Media").waitFor();
  isBroken = false;
  await newest.getByText("Reload Media").click();
  await viewer(page).getByRole("slider", { name: "Image viewer" }).waitFor();
  await press(page, "Back");
  await closed(page);
  await newest.getByText("Reload Media").waitFor({ state: "detached" });
  await newest.locator("img").first().waitFor();
});

it("a picture that the server no longer has says so", async () => {
  const mediaId = await sendPicture(ben, ann, await photo(800, 600), { retained: false });
  await ben.api.cancelPrivateImage(mediaId);
  const { page } = await openAnn();
  await page.getByText("Reload Media").click();
  await viewer(page).getByText("This media is unavailable or has been removed.").waitFor();
  await press(page, "Reload Media");
  await viewer(page).getByText("This media is unavailable or has been removed.").waitFor();
});
