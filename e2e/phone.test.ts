import { randomUUID } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { Mp4OutputFormat } from "mediabunny";
import sharp from "sharp";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import { createApiClient } from "../core/api/apiClient";
import { buildAndroidScript } from "../scripts/androidBuild";
import { record as recording } from "../server/recordingFixtures";
import { Correspondent } from "./Correspondent";
import { connectLibrary } from "./connectLibrary";
import { sendFile, sendPicture } from "./mediaMessages";
import { TestPhone } from "./phone/TestPhone";
import { PASSWORD } from "./steps";
import { TestServer } from "./TestServer";

const BUILD_MS = 300_000;
const RED = { width: 60, height: 40, channels: 3, background: "#a52" } as const;
let script: string;
beforeAll(async () => {
  script = readFileSync(await buildAndroidScript(), "utf8");
}, BUILD_MS);

/** Ann has registered on a phone, and has a friend. */
async function annAndBen(preload?: string) {
  const server = await TestServer.start(preload);
  onTestFinished(() => server.close());
  const phone = await TestPhone.start(script);
  onTestFinished(() => phone.end());

  await phone.type("Server Address", server.origin);
  await phone.press("Allow local HTTP (test environment)");
  await phone.press("Continue");
  await phone.press("Create an account on this server");
  await phone.type("Username", "ann_lee");
  await phone.type("Display name", "Ann Lee");
  await phone.type("Password", PASSWORD);
  await phone.press("Register and sign in");
  await phone.answer("notifications", true);
  await expect.poll(() => phone.texts).toContain("No Chats");

  const ben = await Correspondent.register(server.origin, "Ben Ode");
  const ann = { id: (await ben.api.findUser("ann_lee")).openImUserId };
  await ben.im.addFriend({ toUserID: ann.id, reqMsg: "" });
  await phone.press("Contacts");
  await phone.press(/^Friend Requests/);
  await phone.press("Accept");
  await expect.poll(() => phone.texts).toContain("Accepted");
  await phone.press("Back");
  return { server, phone, ben, ann };
}

/** She stays signed in when the phone ends the app. */
async function staySignedIn(phone: TestPhone) {
  await phone.press(/^Settings/);
  await phone.press(/^Notifications & Sounds/);
  await phone.press("Keep Device Signed In for Notifications");
  await phone.press("Back");
  await phone.press(/^Chats/);
}

/** By itself, as far as her phone knows. */
async function endSignIn({ origin }: TestServer) {
  const api = createApiClient({ serverOrigin: origin, allowInsecureHttp: true, fetch });
  await api.discover();
  await api.login({ username: "ann_lee", password: PASSWORD });
  const { items } = await api.listDevices({ limit: 20 });
  const others = items.filter(({ current }) => !current);
  await Promise.all(others.map(({ id }) => api.revokeDevice(id)));
}

async function chooseFile(phone: TestPhone, name: string, bytes: Buffer) {
  const documents = "content://com.android.providers.downloads.documents/document/";
  phone.saved.set(documents + encodeURIComponent(`raw:/${name}`), bytes);
  await phone.press("Attachment");
  await phone.press("Choose File");
}

test("registers, writes, saves and shares on a phone, and goes on after a visit elsewhere", async () => {
  const { phone, ben, ann } = await annAndBen();
  const sees = (text: string) => expect.poll(() => phone.texts).toContain(text);
  await phone.press(/^Chats/);

  await phone.press(/^Ben Ode/);
  const received = new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
  await phone.type("Message", "Hello from a phone");
  await phone.press("Send Message");
  expect(JSON.stringify(await received)).toContain("Hello from a phone");

  await sendPicture(ben, ann, await sharp({ create: RED }).jpeg().toBuffer());
  await phone.press("Photo");
  await phone.press("Save to device");
  await sees("Saved to device.");
  expect([...phone.saved.values()].map(({ length }) => length > 0)).toEqual([true]);
  await phone.press("Back");

  const contentType = "application/octet-stream";
  const bytes = Buffer.from("The plan");
  await sendFile(ben, ann, { kind: "file", contentType, fileName: "plan.txt", bytes });
  await phone.press("plan.txt");
  await phone.press("Export File");
  await expect.poll(() => phone.shared).toHaveLength(1);

  await phone.leaveFor();
  await ben.write(ann, "Are you back?");
  await sees("Are you back?");
  // The other app may take its time.
  const [copy = ""] = phone.shared;
  expect(existsSync(copy) && readFileSync(copy, "utf8")).toBe("The plan");
  expect(phone.faults).toEqual([]);
});

test("keeps a text that was on its way when the phone ended the app", async () => {
  const { phone, ben } = await annAndBen();
  await staySignedIn(phone);
  await phone.press(/^Ben Ode/);
  await phone.type("Message", "In a minute");
  phone.silenceLine();
  await phone.press("Send Message");
  await expect.poll(() => phone.privateTexts).toHaveLength(1);

  // What can't be read any more goes.
  const [text = ""] = phone.privateTexts;
  const unreadable = join(dirname(text), "unreadable");
  writeFileSync(unreadable, "AAAAAAAAAAAAAAAA 12,45,200");
  phone.restart();
  await phone.press(/^Ben Ode/);
  const received = new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
  await phone.press("Retry Sending");
  expect(JSON.stringify(await received)).toContain("In a minute");
  expect(existsSync(unreadable)).toBe(false);
  expect(phone.faults).toEqual([]);
});

test("a sign-in that ends by itself leaves what was being written to whoever signs in again", async () => {
  const { server, phone, ben } = await annAndBen();
  await phone.press(/^Chats/);
  await phone.press(/^Ben Ode/);
  await phone.type("Message", "I'll bring the o");
  await chooseFile(phone, "plan.txt", Buffer.from("The plan"));
  await expect.poll(() => phone.texts).toContain("Preview · plan.txt");
  await endSignIn(server);
  await phone.type("Password", PASSWORD);
  await phone.press("Sign in");
  await phone.press(/^Ben Ode/);
  const next = () => new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
  const file = next();
  await phone.press("Send");
  expect(JSON.stringify(await file)).toContain("plan.txt");
  const text = next();
  await phone.press("Send Message");
  expect(JSON.stringify(await text)).toContain("I'll bring the o");
});

test("a photo on its way to an open group goes on with the next sign-in, before the group is opened", async () => {
  const { server, phone, ben, ann } = await annAndBen();
  const groupInfo = { groupID: randomUUID(), groupName: "Boat", groupType: 2, ex: "" };
  await ben.im.createGroup({ memberUserIDs: [ann.id], groupInfo });
  phone.saved.set("content://photo", await sharp({ create: RED }).jpeg().toBuffer());
  await phone.press(/^Chats/);
  await phone.press(/^Boat/);
  await phone.press("Attachment");
  const { pid = 0 } = server;
  process.kill(pid, "SIGSTOP");
  await phone.press("Choose Photo");
  await new Promise((resolve) => setTimeout(resolve, 500));
  phone.leave();
  process.kill(pid, "SIGCONT");
  await endSignIn(server);
  phone.comeBack();
  await phone.type("Password", PASSWORD);
  const received = new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
  await phone.press("Sign in");
  expect(JSON.stringify(await received)).toContain("velmar.image");
});

test("opens what else a phone can do, and asks Android for nothing that it does not know", async () => {
  const { phone, ben, ann } = await annAndBen();
  const sends = async (send: () => Promise<void>) => {
    const received = new Promise((resolve) => ben.im.on("OnRecvNewMessages", resolve));
    await send();
    return JSON.stringify(await received);
  };
  await staySignedIn(phone);
  phone.turnAnimations(true);
  await phone.press(/^Ben Ode/);

  await chooseFile(phone, "film.mkv", Buffer.alloc(60_000_000));
  await phone.press("Send");
  await expect.poll(() => phone.texts).toContain("Files must be no larger than 50 MiB.");
  await phone.press("Cancel");
  await expect.poll(() => phone.texts).not.toContain("Cancel");
  await chooseFile(phone, "plan 1.txt", Buffer.from("The plan"));
  expect(await sends(() => phone.press("Send"))).toContain("plan 1.txt");
  await phone.press("Emoji");
  await phone.press("GIF stickers");
  expect(await sends(() => phone.press("Send Hello GIF"))).toContain("gif");
  phone.saved.set("content://photo", await sharp({ create: RED }).jpeg().toBuffer());
  await phone.press("Attachment");
  expect(await sends(() => phone.press("Choose Photo"))).toContain("image/webp");

  const record = "Hold to record, release to send, slide up to cancel";
  const aSecond = () => new Promise((resolve) => setTimeout(resolve, 1000));
  await phone.hold(record, () => phone.answer("microphone", true));
  expect(await sends(() => phone.hold(record, aSecond))).toContain("voice.m4a");
  await phone.press("Play voice");
  await expect.poll(() => phone.sounding.size).toBe(1);
  await phone.press("Voice playback position");
  await phone.press("Back");
  await expect.poll(() => phone.sounding.size).toBe(0);

  await phone.press(/^Ben Ode/);
  const film = { codec: "avc", width: 320, height: 180 } as const;
  const bytes = await recording(new Mp4OutputFormat(), 1, { film });
  await sendFile(ben, ann, { kind: "video", contentType: "video/mp4", fileName: "a.mp4", bytes });
  await phone.press("Video");
  await phone.press("Back");
  phone.turnAnimations(false);
  await ben.write(ann, "Copy me");
  await phone.hold("Ben Ode: Copy me", aSecond);
  await phone.press("Copy");
  await phone.hold("You: Photo", aSecond);
  await phone.press("Forward");
  expect(await sends(() => phone.press("Ben OdeCurrent chat"))).toContain("image/webp");
  await phone.press("Chat Info");
  await phone.press("Media & Files");
  await phone.press("Back");
  await phone.press("Back");
  await phone.press("Back");

  await phone.press(/^Settings/);
  await phone.press("My QR Code");
  await phone.press("Share QR Code");
  await expect.poll(() => phone.shared).toHaveLength(1);
  await phone.press("Scan QR Code");
  await phone.press("Allow Camera");
  await phone.answer("camera", true);
  await phone.press("Back");
  await phone.press("Back");
  await phone.press(/^Edit Profile/);
  await phone.press("Change Photo");
  await expect.poll(() => phone.texts).toContain("Remove Photo");
  await phone.press("Back");
  await phone.press(/^Appearance/);
  for (const look of ["Velmar Paradise", "Dark", "21 pt"]) await phone.press(look);
  await phone.press("Back");
  await phone.press("Lock-screen message settings");
  await phone.press(/^Background activity/);
  await phone.press(/^Automatic cleanup/);
  await phone.press(/^Battery Optimization/);
  await phone.press("Back");
  await phone.press(/^Devices/);
  await phone.press("Back");
  await phone.press(/^Language/);
  await phone.press("Deutsch");
  await phone.press("Zurück");
  phone.restart();
  await phone.press(/^Ben Ode/);
  expect(phone.faults).toEqual([]);
}, 120_000);

test("gives a new group its photo", async () => {
  const { phone } = await annAndBen();
  await phone.press(/^Chats/);
  await phone.press("New");
  await phone.press(/^New Group/);
  await phone.type("Group Name", "Rowers");
  await phone.press("Create Group");
  await phone.press("Ben Ode");
  await phone.press("Done");
  await phone.press("Manage");
  await phone.press("Group Photo");
  phone.saved.set("content://photo", await sharp({ create: RED }).jpeg().toBuffer());
  await phone.press("Choose Image");
  await phone.press("Save Photo");
  await expect.poll(() => phone.texts).toContain("Group photo updated.");
  expect(phone.faults).toEqual([]);
});

test("tells of messages from a pocket, also after a lost connection, and starts with their chat", async () => {
  const { server, phone, ben, ann } = await annAndBen();
  const tellsOf = (text: string) =>
    expect.poll(() => phone.notifications).toContain(`Ben Ode: ${text}`);
  await phone.press(/^Settings/);
  await phone.press(/^Notifications & Sounds/);
  await phone.press("Message Preview");
  await phone.press("Keep Device Signed In for Notifications");
  await expect.poll(() => phone.serviceText).toMatch(/is receiving messages in the background$/);

  // Ben's request has been answered.
  await expect.poll(() => phone.notifications).toEqual([]);

  const presence = async () => (await ben.api.getPresence([ann.id])).items[0]?.status;
  expect(await presence()).toBe("online");
  phone.leave();
  await expect.poll(presence).toBe("offline");
  const request = "Pelio Chat: New group join request";
  const groupInfo = { groupID: randomUUID(), groupName: "Rowers", groupType: 2, ex: "" };
  const { groupID } = await ben.im.createGroup({ memberUserIDs: [ann.id], groupInfo });
  await ben.im.transferGroupOwner({ groupID, newOwnerUserID: ann.id });
  const cid = await Correspondent.register(server.origin, "Cid Poe");
  await cid.im.joinGroup({ groupID, reqMsg: "", joinSource: 3, ex: "" });
  await expect.poll(() => phone.notifications).toEqual([request]);
  phone.changeNetwork();
  await ben.write(ann, "Hello?");
  await ben.write(ann, "Where are you?");
  await tellsOf("Hello?");
  await tellsOf("Where are you?");
  phone.tap("Ben Ode: Where are you?");
  await phone.type("Message", "On my way");
  await expect.poll(() => phone.texts).toContain("Where are you?");
  await expect.poll(() => phone.notifications).toEqual([request]);

  phone.leave();
  // More than a phone shows of one app.
  for (let count = 1; count <= 30; count += 1) await ben.write(ann, `Call ${count}`);
  await tellsOf("Call 30");
  expect(phone.notifications).toContain(request);
  expect(phone.iconNumber).toBe(phone.notifications.length);

  phone.restart("Ben Ode: Call 30");
  await phone.type("Message", "In a minute");
  await expect.poll(() => phone.texts).toContain("Call 30");
  expect(phone.faults).toEqual([]);
});

test("tells of the new message alone after a sleep in which others were read on a computer", async () => {
  const { server, phone, ben, ann } = await annAndBen();
  await phone.press(/^Settings/);
  await phone.press(/^Notifications & Sounds/);
  await phone.press("Message Preview");
  await expect.poll(() => phone.serviceText).toMatch(/is receiving messages in the background$/);
  const api = createApiClient({ serverOrigin: server.origin, allowInsecureHttp: true, fetch });
  const instance = await api.discover();
  const auth = await api.login({ username: "ann_lee", password: PASSWORD });
  const computer = await connectLibrary(instance.im, auth.im);
  /** As far as the computer has heard by then. */
  const unreadAfterLook = async () => {
    const chat = { sourceID: ben.id, sessionType: 1 };
    const { conversationID } = await computer.getOneConversation(chat);
    await computer.markConversationMessageAsRead(conversationID);
    return (await computer.getOneConversation(chat)).unreadCount;
  };

  phone.leave();
  const wake = phone.holdLine();
  for (const text of ["One", "Two", "Three"]) {
    await ben.write(ann, text);
    await expect.poll(unreadAfterLook).toBe(0);
  }
  await ben.write(ann, "Still there?");
  wake();
  await expect.poll(() => phone.notifications).toContain("Ben Ode: Still there?");
  expect(phone.notifications).toEqual(["Ben Ode: Still there?"]);
  expect(phone.faults).toEqual([]);
});

test("sleeps in a pocket, and finds with its next look that the line has died", async () => {
  const speed = 10;
  const minutes = (count: number) =>
    new Promise((resolve) => setTimeout(resolve, (count * 60_000) / speed));
  const { phone, ben, ann } = await annAndBen("phone/fastIntervals.ts");
  const tellsOf = (text: string) =>
    expect.poll(() => phone.notifications).toContain(`Ben Ode: ${text}`);
  await phone.press(/^Settings/);
  await phone.press(/^Notifications & Sounds/);
  await phone.press("Message Preview");
  await expect.poll(() => phone.serviceText).toMatch(/is receiving messages in the background$/);

  phone.leave();
  // By then the line has been looked at, at our speed.
  await minutes(0.2);
  phone.putAway(speed);
  await minutes(5);
  await ben.write(ann, "On a live line");
  await tellsOf("On a live line");
  await minutes(3);
  phone.silenceLine();
  await ben.write(ann, "On a dead line");
  await minutes(0.5);
  expect(phone.notifications).not.toContain("Ben Ode: On a dead line");
  await tellsOf("On a dead line");
  // The message, two pings and the alarm.
  expect(phone.wakeUps).toBeLessThanOrEqual(4);
  expect(phone.faults).toEqual([]);
}, 120_000);

test("shows a photo in the chat that it was taken for, also when the phone had ended the app", async () => {
  const { phone } = await annAndBen();
  await staySignedIn(phone);
  const openCamera = async (isNew = false) => {
    const before = phone.shared.length;
    await phone.press(/^Ben Ode/);
    await phone.press("Attachment");
    await phone.press("Take Photo");
    if (isNew) {
      await phone.answer("camera", false);
      await expect.poll(() => phone.texts.join()).toContain("Camera unavailable");
      await phone.press("Take Photo");
      await phone.answer("camera", true);
    }
    await expect.poll(() => phone.shared).toHaveLength(before + 1);
  };
  const photo = await sharp({ create: RED }).jpeg().toBuffer();
  const takePhoto = () => writeFileSync(phone.shared.at(-1) ?? "", photo);
  const seesPhoto = () => expect.poll(() => phone.texts.join()).toMatch(/^Ben Ode.*Preview · /);

  await openCamera(true);
  phone.restart();
  await openCamera();
  takePhoto();
  await seesPhoto();
  phone.restart();
  await openCamera();
  takePhoto();
  phone.restart();
  await seesPhoto();
  expect(phone.faults).toEqual([]);
});
