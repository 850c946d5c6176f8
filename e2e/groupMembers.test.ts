import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { Finger } from "./finger";
import { openGroupProfile } from "./groupSteps";
import { settled } from "./settled";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let people: Correspondent[] = [];

afterEach(async () => {
  for (const person of people) await person.leave();
  people = [];
});

async function join(name: string): Promise<Correspondent> {
  const person = await Correspondent.register(app.server.origin, name);
  people.push(person);
  return person;
}

async function createGroup(owner: Correspondent, name: string, memberUserIDs: string[]) {
  const groupInfo = { groupID: randomUUID(), groupName: name, groupType: 2, ex: "" };
  return owner.im.createGroup({ memberUserIDs, groupInfo });
}

/** Somebody's phone, with the profile of the group open. */
async function openGroup({ name }: Correspondent, group: string): Promise<Page> {
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  await openGroupProfile(page, group);
  return page;
}

const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

/** The list of chats shows without the group; a friend's chat stays. */
async function untilGone(page: Page, group: string, friend: string): Promise<void> {
  await button(page, new RegExp(`^${friend}`)).waitFor();
  await expect.poll(() => button(page, new RegExp(`^.?${group}`)).count()).toBe(0);
}

async function answer(page: Page, choice: string): Promise<void> {
  await page.getByRole("dialog").getByRole("button", { name: choice }).click();
}

test("what managers do with members shows on every phone, and nobody loses what they type", async () => {
  const [ann, ben, cat] = [await join("Ann Lake"), await join("Ben Lake"), await join("Cat Lake")];
  for (const friend of [ben, cat]) await ann.befriend(friend);
  await createGroup(ann, "Boat club", [ben.id, cat.id]);
  const [owner, admin, member] = await Promise.all(
    [ann, ben, cat].map((person) => openGroup(person, "Boat club")),
  );
  if (!owner || !admin || !member) throw new Error("A phone is missing.");

  await button(owner, /^Members/).click();
  await button(owner, /Ben Lake$/).click();
  await button(owner, "Promote to Admin").click();
  await answer(owner, "Confirm");
  await admin.getByText("Public group", { exact: true }).waitFor();

  await button(member, /^My group nickname/).click();
  const nickname = member.getByLabel("My group nickname");
  await nickname.fill("Cat the ");
  await button(admin, /^Members/).click();
  await button(admin, /Cat Lake$/).click();
  await button(admin, "Mute Member").click();
  await answer(admin, "Confirm");
  await member.getByText(/^Muted until/).waitFor();
  await nickname.pressSequentially("sailor");
  await button(member, "Save").click();
  await admin.getByRole("heading", { name: "Cat the sailor" }).waitFor();
  await member.getByRole("heading", { name: "Cat the sailor" }).waitFor();
  await nickname.fill("Ben Lake");
  await button(member, "Save").click();
  await member.getByText(/already in use/).waitFor();
  expect(await button(member, "Check Result").count()).toBe(0);
  await nickname.fill("Cat the cook");
  await button(member, "Save").click();
  await member.getByRole("heading", { name: "Cat the cook" }).waitFor();

  await button(admin, "Remove from Group").click();
  await answer(admin, "Confirm");
  await admin.getByText("This Member Has Left").waitFor();
  await expect.poll(() => nickname.count()).toBe(0);
});

test("a member is removed although somebody joins, and the page is left, in the same second", async () => {
  const [ann, ben, cat] = [await join("Ann Bank"), await join("Ben Bank"), await join("Cat Bank")];
  for (const friend of [ben, cat]) await ann.befriend(friend);
  const { groupID } = await createGroup(ann, "Bank club", [ben.id]);
  const phone = await app.openPhone();
  const { page } = phone;
  const line = await withSlowLine(page, 1000);
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  await openGroupProfile(page, "Bank club");
  await button(page, /^Members/).click();
  await button(page, /Ben Bank$/).click();
  await button(page, "Remove from Group").click();
  const word = line.arrival(cat.id);
  await ann.im.inviteUserToGroup({ groupID, userIDList: [cat.id], reason: "" });
  await word;
  await answer(page, "Confirm");
  await button(page, "Back").last().click();
  await expect.poll(() => ben.im.isJoinGroup(groupID)).toBe(false);
});

test("friends stay where they are while some are chosen", async () => {
  const [ann, ben, cat] = [await join("Ann Reef"), await join("Ben Reef"), await join("Cat Reef")];
  for (const friend of [ben, cat]) await ann.befriend(friend);
  await createGroup(ann, "Reef club", []);
  const page = await openGroup(ann, "Reef club");
  await button(page, "Add").click();
  const sheet = page.getByRole("dialog", { name: "Invite Friends" });
  const friend = (name: string) => sheet.getByRole("button", { name, exact: true });
  await friend("Cat Reef").waitFor();
  const place = () => settled(() => friend("Cat Reef").boundingBox());
  const before = await place();
  await friend("Ben Reef").click();
  await friend("Ben Reef · Remove Selection").waitFor();
  // The next tap would hit somebody else.
  expect(await place()).toEqual(before);
});

test("a group is handed over, left and dismissed, each after a question", async () => {
  const [ann, ben] = [await join("Ann Hill"), await join("Ben Hill")];
  await ann.befriend(ben);
  await createGroup(ann, "Hikers", [ben.id]);
  const [first, second] = [await openGroup(ann, "Hikers"), await openGroup(ben, "Hikers")];
  await button(first, /^Members/).click();
  await button(first, /Ben Hill$/).click();
  await button(first, "Transfer Ownership").click();
  await answer(first, "Transfer Ownership");
  await first.getByText(/^The successor was confirmed/).waitFor();

  await button(first, "Back").click();
  await button(first, "Back").click();
  await button(first, "More").click();
  await button(first, "Leave Group").click();
  await answer(first, "Cancel");
  await button(first, "More").click();
  await button(first, "Leave Group").click();
  await answer(first, "Leave Group");
  await untilGone(first, "Hikers", "Ben Hill");

  await second.getByText("Members: 1").waitFor();
  await button(second, "More").click();
  const question = second.getByText(/lose the ability to send .*\n.*will be gone for all members/);
  // Some people tap everything twice: the second tap is no answer.
  await (await Finger.on(second)).tapQuickly(button(second, "Dismiss Group"), question);
  await answer(second, "Dismiss Group");
  await untilGone(second, "Hikers", "Ann Hill");
});

test("whoever is removed and comes back finds what was written, also in the open chat", async () => {
  const [eli, flo] = [await join("Eli Wood"), await join("Flo Wood")];
  await eli.befriend(flo);
  const { groupID } = await createGroup(eli, "Wood club", [flo.id]);
  const say = async (text: string) => {
    const message = await eli.im.createTextMessage(text);
    await eli.im.sendMessage({ recvID: "", groupID, message });
  };
  const change = { groupID, userIDList: [flo.id], reason: "" };
  await say("Before");
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, flo.name);
  await untilSignedIn(phone);
  const chat = button(page, /^.?Wood club/);
  const bubble = (text: string) => page.getByRole("group", { name: text });
  await chat.click();
  await bubble("Before").waitFor();
  await eli.im.kickGroupMember(change);
  await say("Meanwhile");
  await eli.im.inviteUserToGroup(change);
  for (const text of ["Before", "Meanwhile"]) await bubble(text).waitFor();

  await button(page, "Back").last().click();
  await eli.im.kickGroupMember(change);
  await chat.waitFor({ state: "detached" });
  await say("Again");
  await eli.im.inviteUserToGroup(change);
  await chat.click();
  for (const text of ["Before", "Meanwhile", "Again"]) await bubble(text).waitFor();
});

test("a public group is found by strangers", async () => {
  const [ann, ben] = [await join("Ann Sand"), await join("Ben Sand")];
  await createGroup(ann, "Beach chess", []);
  await createGroup(ben, "Own group", []);
  const [owner, stranger] = [await openGroup(ann, "Beach"), await openGroup(ben, "Own")];
  await button(stranger, "Back").click();
  await button(stranger, "Public groups").click();
  await stranger.getByText("No public groups yet").waitFor();
  await owner.getByRole("switch", { name: "Public group" }).click();
  await owner.getByText("Saved").waitFor();
  await button(stranger, "Back").click();
  await button(stranger, "Public groups").click();
  await button(stranger, /^.?Beach chess/).waitFor();
});

test("members can be searched while events pour in, and the rows stay where they are", async () => {
  const ann = await join("Ann Storm");
  const members = await Promise.all(Array.from({ length: 40 }, (_, at) => join(`Member ${at}`)));
  await Promise.all(members.map((member) => member.befriend(ann)));
  const ids = members.map(({ id }) => id);
  const { groupID } = await createGroup(ann, "Crowd", ids);
  const page = await openGroup(ann, "Crowd");
  await button(page, /^Members/).click();
  await button(page, /Member 4$/).waitFor();
  await page.evaluate(`
    window.rows = new Set();
    (function look() {
      const row = document.elementFromPoint(195, 600)?.closest("[role=button]");
      window.rows.add(row?.textContent);
      requestAnimationFrame(look);
    })()
  `);
  const search = page.getByLabel("Search Member Nicknames");
  const typing = search.pressSequentially("Member 37", { delay: 150 });
  for (let at = 0; at < 60; at += 1) {
    await ann.im.setGroupInfo({ groupID, notification: `Notice ${at}` });
  }
  await typing;
  expect(await page.evaluate("[...window.rows]")).toHaveLength(1);
  expect(await search.inputValue()).toBe("Member 37");
  await page.keyboard.press("Enter");
  await button(page, /Member 37$/).waitFor();
  expect(await button(page, /Member 4$/).count()).toBe(0);
});
