import { MovOutputFormat } from "mediabunny";
import type { BrowserContextOptions, Page, Route } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { OpenImMessage } from "../core/openim/library/records";
import { record } from "../server/recordingFixtures";
import { seriousFaults } from "./accessibility";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, composer, openChat, putAway, show } from "./chatSteps";
import { withSlowLine } from "./slowLine";
import { enterServer, PASSWORD, signIn, untilSignedIn } from "./steps";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;
interface Received {
  readonly full?: { readonly width: number };
}
/** The references that Ben got, as they came. */
let received: Received[] = [];

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  const keep = (messages: readonly OpenImMessage[]) => {
    for (const { customElem } of messages) {
      if (customElem) received.push(JSON.parse(customElem.data));
    }
  };
  ben.im.on("OnRecvNewMessages", keep);
  ben.im.on("OnRecvOfflineNewMessages", keep);
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));
beforeEach(() => {
  received = [];
});

async function openAnn(options?: BrowserContextOptions): Promise<Page> {
  const phone = await app.openPhone({ permissions: ["camera", "microphone"], ...options });
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  await openChat(phone.page, "Ben");
  return phone.page;
}

const press = (page: Page, name: string) =>
  page.getByRole("button", { name, exact: true }).last().click();

interface PickedFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

async function attach(page: Page, choice: string, files: PickedFile[]): Promise<void> {
  await press(page, "Attachment");
  await pick(page, choice, files);
}

async function pick(page: Page, button: string, files: PickedFile[]): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press(page, button)]);
  await chooser.setFiles(files);
}

const arrived = (count: number) =>
  vi.waitFor(() => expect(received).toHaveLength(count), { timeout: 20_000 });

const picture = (width: number, background = "#3a7") =>
  sharp({ create: { width, height: 50, channels: 3, background } });

async function photo(width: number): Promise<PickedFile> {
  const buffer = await picture(width).jpeg().toBuffer();
  return { name: `${width}.jpg`, mimeType: "image/jpeg", buffer };
}

it("ten photos go out at once, in the order they were chosen in", async () => {
  const page = await openAnn();
  const widths = Array.from({ length: 10 }, (_, place) => 100 + place);
  await attach(page, "Choose Photo", await Promise.all(widths.map(photo)));
  await arrived(10);
  expect(received.map(({ full }) => full?.width)).toEqual(widths);
  // Nothing had to be said about it, and the panel is gone.
  await page.getByRole("button", { name: "Choose Photo" }).waitFor({ state: "detached" });
});

it("an own photo stays in sight when its answer comes at once", async () => {
  const page = await openAnn();
  for (const round of [1, 2, 3]) {
    await attach(page, "Choose Photo", [await photo(700 + round)]);
    await vi.waitUntil(() => received.length === round, { timeout: 20_000, interval: 5 });
    await ben.write(ann, `Seen ${round}`);
    await bubble(page, `Seen ${round}`).waitFor();
    const own = bubble(page, "You: Photo");
    const isSeen = () => own.evaluate((row) => row.checkVisibility({ opacityProperty: true }));
    // It may stay out of sight until it has found its place.
    await page.waitForTimeout(700);
    expect(await isSeen()).toBe(true);
  }
});

it("photos go on while their chat is closed, and a page asks before it drops them", async () => {
  const page = await openAnn();
  const widths = Array.from({ length: 6 }, (_, place) => 300 + place);
  let isHeld = true;
  await page.route("**/content", async (route) => {
    while (isHeld) await new Promise((resolve) => setTimeout(resolve, 50));
    await route.continue();
  });
  await attach(page, "Choose Photo", await Promise.all(widths.map(photo)));
  await page.getByRole("button", { name: "Choose Photo" }).waitFor({ state: "detached" });
  const question = page.waitForEvent("dialog");
  const leaving = page.close({ runBeforeUnload: true });
  expect((await question).type()).toBe("beforeunload");
  await (await question).dismiss();
  await leaving;
  await page.getByRole("button", { name: "Back" }).click();
  isHeld = false;
  await arrived(6);
  expect(received.map(({ full }) => full?.width)).toEqual(widths);
});

it("photos go out while the person looks at another tab", async () => {
  const page = await openAnn();
  await page.route("**/content", async (route) => {
    await show(page, "hidden");
    await route.continue().catch(() => undefined);
  });
  await attach(page, "Choose Photo", await Promise.all([311, 312].map(photo)));
  await arrived(2);
});

it("a damaged photo lets the others go, and says why it stays, over whatever panel is open", async () => {
  const page = await openAnn();
  const damaged = { ...(await photo(400)), name: "damaged.jpg" };
  damaged.buffer = damaged.buffer.subarray(0, 90);
  await page.route(
    "**/content",
    async (route) => {
      await page.getByRole("button", { name: "Emoji", exact: true }).click();
      await route.continue();
    },
    { times: 1 },
  );
  await attach(page, "Choose Photo", [damaged, await photo(401)]);
  await arrived(1);
  await page.getByText("Sending incomplete · damaged.jpg").waitFor();
  await page.getByText("Choose a valid supported image.").waitFor();
  // One may go on writing, and finds it again.
  await press(page, "Emoji");
  await press(page, "Insert Smile");
  await press(page, "Hide Emoji");
  await composer(page).fill("");
  await press(page, "Cancel");
  await page
    .getByRole("button", { name: /^Hold to record/ })
    .and(page.locator(":not([aria-disabled=true])"))
    .waitFor();
});

it("emoji can be chosen while a photo waits for the line", async () => {
  const page = await openAnn();
  const breakLine = async (route: Route) => {
    await press(page, "Emoji");
    await page.context().setOffline(true);
    await route.abort();
  };
  await page.route("**/content", breakLine, { times: 1 });
  await attach(page, "Choose Photo", [await photo(410)]);
  await page.getByText("Waiting for network…").waitFor();
  await page.waitForTimeout(1500);
  await press(page, "Insert Smile");
  await page.context().setOffline(false);
  await arrived(1);
  await composer(page).fill("");
});

it("what became of a choice is told once", async () => {
  const page = await openAnn();
  await press(page, "Attachment");
  await Promise.all([page.waitForEvent("filechooser"), press(page, "Choose Photo")]);
  await page.locator("input[type=file]").dispatchEvent("cancel");
  const notice = page.getByText("Selection cancelled.");
  await notice.waitFor();
  await press(page, "Attachment");
  await page.getByRole("button", { name: "Choose Photo" }).waitFor({ state: "detached" });
  await press(page, "Emoji");
  await page.getByRole("tab", { name: "Popular" }).waitFor();
  expect(await notice.count()).toBe(0);
});

it("a sticker and a GIF go out from behind the emoji", async () => {
  const page = await openAnn();
  await press(page, "Emoji");
  // The stickers are being laid out behind it by now.
  await page.waitForTimeout(1000);
  expect(await seriousFaults(page)).toEqual([]);
  await press(page, "GIF stickers");
  expect(await seriousFaults(page)).toEqual([]);
  await press(page, "Send Hello GIF");
  await arrived(1);
  await press(page, "Emoji");
  await press(page, "GIF stickers");
  const frames = await Promise.all(
    ["#a33", "#3a3"].map((color) => picture(40, color).png().toBuffer()),
  );
  const buffer = await sharp(frames, { join: { animated: true } })
    .gif()
    .toBuffer();
  await pick(page, "Choose GIF", [{ name: "a.gif", mimeType: "image/gif", buffer }]);
  await arrived(2);
  expect(received).toMatchObject([
    { sticker: { stickerId: "wobo-hi" } },
    { kind: "gif", frameCount: 2 },
  ]);
});

it("files, films of an iPhone and camera pictures are looked at before they go", async () => {
  const page = await openAnn();
  const buffer = Buffer.from("%PDF-1.4");
  await attach(page, "Choose File", [{ name: "Plan.pdf", mimeType: "application/pdf", buffer }]);
  await page.getByText("Preview · Plan.pdf").waitFor();
  // One may write meanwhile.
  await press(page, "Emoji");
  await press(page, "Insert Smile");
  await page.goBack();
  await page.getByRole("tab", { name: "Popular" }).waitFor({ state: "detached" });
  await composer(page).waitFor();
  expect(received).toEqual([]);
  await press(page, "Send");
  await arrived(1);

  await press(page, "Attachment");
  await press(page, "Take Photo");
  await press(page, "Take Photo");
  await press(page, "Retake");
  await press(page, "Take Photo");
  await press(page, "Use");
  await press(page, "Send");
  await arrived(2);

  const film = { codec: "hevc", width: 320, height: 180 } as const;
  const recording = await record(new MovOutputFormat(), 1, { film });
  await attach(page, "Choose Video", [
    { name: "IMG_1.MOV", mimeType: "video/quicktime", buffer: recording },
  ]);
  await press(page, "Send");
  await arrived(3);

  await press(page, "Attachment");
  await press(page, "Record Video");
  await press(page, "Record Video");
  await page.getByText("0:03", { exact: true }).waitFor();
  await press(page, "Stop Recording");
  await press(page, "Use");
  await press(page, "Send");
  await arrived(4);
  expect(received).toMatchObject([
    { fileName: "Plan.pdf", kind: "file" },
    { full: { contentType: "image/webp" } },
    { fileName: "IMG_1.MOV", kind: "video", width: 320 },
    { kind: "video", durationMs: expect.any(Number) },
  ]);
});

it("a second press on Cancel does not take back the first", async () => {
  const page = await openAnn();
  const buffer = Buffer.from("%PDF-1.4");
  await page.route("**/content", () => undefined);
  await page.route("**/cancel", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await attach(page, "Choose File", [{ name: "Plan.pdf", mimeType: "application/pdf", buffer }]);
  const uploading = page.waitForRequest("**/content");
  await press(page, "Send");
  await uploading;
  await press(page, "Stop Upload & Check");
  await page.getByRole("button", { name: "Cancel", exact: true }).last().dblclick({ delay: 50 });
  await page.getByText("Preview · Plan.pdf").waitFor({ state: "detached" });
});

it("after a cut the same photos go out once", async () => {
  const page = await openAnn();
  const photos = await Promise.all([201, 202].map(photo));
  // The server gets the first photo, and is gone before it can say so.
  await page.route(
    "**/content",
    async (route) => {
      await route.fetch();
      await app.server.kill();
      await route.abort();
    },
    { times: 1 },
  );
  await attach(page, "Choose Photo", photos);
  await page.getByText("Sending incomplete · 201.jpg").waitFor();
  await app.server.resume();
  await arrived(2);
  expect(received.map(({ full }) => full?.width)).toEqual([201, 202]);
  await page.getByText("Sending incomplete").waitFor({ state: "detached" });
  expect(received).toHaveLength(2);
});

it.each(["its chat", "the list of chats"])(
  "what is sent goes on by itself after a break and when the app is back, in %s",
  async (place) => {
    // An iPad puts the page to sleep while the app is away.
    const page = await openAnn({ userAgent: "(Macintosh; Intel Mac OS X 10_15_7)" });
    // So that each interruption cuts an upload in two.
    await page.route("**/content", async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 400));
      await route.continue().catch(() => undefined);
    });
    const back = async () => {
      if (place !== "its chat") await page.getByRole("button", { name: "Back" }).click();
    };
    const sendsAnother = async () => {
      const { length } = received;
      await vi.waitUntil(() => received.length > length, { timeout: 10_000 });
    };
    const widths = Array.from({ length: 8 }, (_, count) => 500 + count);
    await attach(page, "Choose Photo", await Promise.all(widths.map(photo)));
    await sendsAnother();
    await back();
    await breakOff(page);
    await sendsAnother();
    const { length } = received;
    await putAway(page, 3000);
    expect(received.length).toBeLessThan(length + 2);
    await arrived(8);
    expect(received.map(({ full }) => full?.width)).toEqual(widths);

    if (place !== "its chat") await openChat(page, "Ben");
    const file = { mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
    await attach(page, "Choose File", [{ name: "Plan.pdf", ...file }]);
    await press(page, "Send");
    await page.waitForTimeout(200);
    await back();
    await breakOff(page);
    await arrived(9);
    // What is only being looked at waits.
    if (place !== "its chat") await openChat(page, "Ben");
    await attach(page, "Choose File", [{ name: "Draft.pdf", ...file }]);
    await page.getByText("Preview · Draft.pdf").waitFor();
    await back();
    await breakOff(page);
    await putAway(page, 1000);
    await page.waitForTimeout(2000);
    expect(received).toHaveLength(9);
  },
);

it("photos that a sign-in leaves behind when it ends by itself go out once the person is back", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await withSlowLine(page, 300);
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  await openChat(page, "Ben");
  const widths = [801, 802, 803, 804, 805];
  await attach(page, "Choose Photo", await Promise.all(widths.map(photo)));
  await vi.waitUntil(() => received.length > 0, { timeout: 20_000, interval: 5 });
  const { items } = await ann.api.listDevices({ limit: 20 });
  const others = items.filter(({ current }) => !current);
  await Promise.all(others.map(({ id }) => ann.api.revokeDevice(id)));
  await page.getByLabel("Password", { exact: true }).fill(PASSWORD);
  await page.getByRole("button", { name: "Sign in", exact: true }).tap();
  await arrived(5);
  await page.waitForTimeout(2000);
  expect(received.map(({ full }) => full?.width)).toEqual(widths);
});

async function breakOff(page: Page): Promise<void> {
  await page.context().setOffline(true);
  await page.waitForTimeout(500);
  await page.context().setOffline(false);
}
