import { randomUUID } from "node:crypto";
import { Mp4OutputFormat } from "mediabunny";
import type { Locator } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { OpenImMessage } from "../core/openim/library/records";
import { record } from "../server/recordingFixtures";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { breakLine, bubble, composer, openChat } from "./chatSteps";
import { sendFile, sendPicture } from "./mediaMessages";
import { withOvertaking } from "./overtaking";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;
const rowers = { groupId: `${Date.now()}` };
const others = { groupId: `${Date.now() + 1}` };

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  const found = ({ groupId: groupID }: typeof rowers, groupName: string) =>
    ben.im.createGroup({
      memberUserIDs: [ann.id],
      groupInfo: { groupID, groupName, groupType: 2, ex: "" },
    });
  await found(rowers, "Rowers");
  await found(others, "Others");
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));

/** Counts how often what is there now goes or shows something else. */
async function watch(of: Locator): Promise<() => Promise<number>> {
  const changes = await of.evaluateHandle((node) => {
    const seen = { count: 0 };
    const source = node.getAttribute("src");
    const look = () => {
      if (!node.isConnected || node.getAttribute("src") !== source) seen.count += 1;
    };
    new MutationObserver(look).observe(document, {
      subtree: true,
      childList: true,
      attributes: true,
    });
    return seen;
  });
  return () => changes.evaluate(({ count }) => count);
}

it("what is looked at and listened to goes on while other groups change and the line breaks", async () => {
  const jpeg = await sharp({ create: { width: 900, height: 600, channels: 3, background: "#3a7" } })
    .jpeg()
    .toBuffer();
  await sendPicture(ben, rowers, jpeg);
  const bytes = await record(new Mp4OutputFormat(), 9, { sound: "aac" });
  const voice = { kind: "voice", contentType: "audio/mp4", fileName: "voice.m4a", bytes } as const;
  const arrival = new Promise<OpenImMessage | undefined>((resolve) => {
    ann.im.on("OnRecvNewMessages", ([message]) => resolve(message));
  });
  await sendFile(ben, rowers, voice);
  const { clientMsgID = "" } = (await arrival) ?? {};

  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  await openChat(page, "Rowers");
  const picture = bubble(page, "Photo").getByRole("button").locator("img").first();
  await picture.waitFor();
  const pictureChanges = await watch(picture);

  let names = 0;
  const rename = async () => {
    names += 1;
    const { groupId: groupID } = others;
    await ben.im.setGroupInfo({ groupID, groupName: `Others ${names}` });
  };
  const renaming = setInterval(() => void rename(), 1000);
  try {
    await page.getByRole("button", { name: "Play voice" }).last().click();
    await page.getByText(/^0:01 \//).waitFor();
    await breakLine(page);
    await page.getByText(/^0:07 \//).waitFor();
    await page.getByRole("button", { name: "Pause voice" }).waitFor({ state: "detached" });

    // A recording that is taken back is silent at once.
    await page.getByRole("button", { name: "Play voice" }).last().click();
    await page.getByText(/^0:01 \//).waitFor();
    const player = await page.evaluateHandle(() => {
      const state = { isPaused: false };
      const { pause } = HTMLMediaElement.prototype;
      HTMLMediaElement.prototype.pause = function () {
        state.isPaused = true;
        pause.call(this);
      };
      return state;
    });
    await ben.im.revokeMessage({ conversationID: `group_${rowers.groupId}`, clientMsgID });
    const isPaused = () => player.evaluate((state) => state.isPaused);
    await expect.poll(isPaused, { timeout: 3000 }).toBe(true);

    await picture.click();
    const viewer = page.getByRole("dialog");
    const large = viewer.getByRole("slider", { name: "Image viewer" }).locator("img");
    await large.waitFor();
    const viewerChanges = await watch(large);
    const before = names;
    await breakLine(page);
    await expect.poll(() => names).toBeGreaterThan(before + 2);
    expect(await viewerChanges()).toBe(0);
    expect(await pictureChanges()).toBe(0);

    // Who may no longer read a group sees no more of it.
    await ben.im.kickGroupMember({ groupID: rowers.groupId, userIDList: [ann.id], reason: "" });
    await viewer.waitFor({ state: "detached" });
  } finally {
    clearInterval(renaming);
  }
});

it("a chat that is opened without a line shows the pictures that the device has", async () => {
  const jpeg = await sharp({ create: { width: 90, height: 60, channels: 3, background: "#a37" } })
    .jpeg()
    .toBuffer();
  await sendPicture(ben, ann, jpeg);
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  await openChat(page, "Ben");
  const picture = bubble(page, "Photo").getByRole("button").locator("img").first();
  await picture.waitFor();
  await page.getByRole("button", { name: "Back" }).click();
  await composer(page).waitFor({ state: "detached" });
  await page.context().setOffline(true);
  await openChat(page, "Ben");
  await picture.waitFor();
  expect(await composer(page).getAttribute("placeholder")).toBe("Send when connected");
});

it("lists that are read while a message is deleted elsewhere show all the same", async () => {
  const groups = Array.from({ length: 31 }, (_, index) => `Crew ${index + 10}`);
  for (const groupName of groups) {
    const groupInfo = { groupID: randomUUID(), groupName, groupType: 2, ex: "" };
    await ben.im.createGroup({ memberUserIDs: [ann.id], groupInfo });
  }
  const phone = await app.openPhone();
  const { page } = phone;
  const overtake = await withOvertaking(page);
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  const button = (name: string | RegExp) => page.getByRole("button", { name });
  await button(/^Crew 40,/).waitFor();
  const change = async () => {
    await ben.write(ann, "Never mind");
    await deleteNewest(ann);
  };

  overtake("getFriendApplicationListAsRecipient", change);
  const cat = await Correspondent.register(app.server.origin, "Cat");
  await cat.im.addFriend({ toUserID: ann.id, reqMsg: "" });
  const contacts = page.getByRole("tab", { name: /^Contacts/ });
  await contacts.getByText("1").waitFor();
  await cat.leave();

  overtake("getFriendListPage", change);
  await contacts.click();
  await button("Ben").waitFor();

  overtake("getJoinedGroupListPage", change);
  await button("Groups").click();
  await button(/Crew 10/).waitFor();
  const isRefused = () => page.getByText(/still connecting/).isVisible();
  overtake("getJoinedGroupListPage", change);
  await button("Reload").press("Enter");
  await page.getByRole("progressbar", { name: "Reload" }).waitFor({ state: "detached" });
  expect(await isRefused()).toBe(false);
  overtake("getJoinedGroupListPage", change);
  await button("Load More").click();
  await button("Load More").waitFor({ state: "detached" });
  expect(await isRefused()).toBe(false);
});

/** Deletes the newest message of all chats for one person, as another device of hers does. */
async function deleteNewest(person: Correspondent): Promise<void> {
  const [chat] = await person.im.getConversationListSplit({ offset: 0, count: 1 });
  const response = await fetch(`${app.server.origin}/im/msg/delete_msgs`, {
    method: "POST",
    headers: { token: person.auth.im.token, operationID: randomUUID() },
    body: JSON.stringify({
      userID: person.id,
      conversationID: chat?.conversationID,
      seqs: [JSON.parse(chat?.latestMsg ?? "").seq],
      deleteSyncOpt: { isSyncSelf: true, isSyncOther: false },
    }),
  });
  expect(await response.json()).toMatchObject({ errCode: 0 });
}
