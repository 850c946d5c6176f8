import { randomUUID } from "node:crypto";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, openChat, send } from "./chatSteps";
import { openGroupProfile } from "./groupSteps";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();

const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

async function openGroup({ name }: Correspondent, group: string) {
  const phone = await app.openPhone();
  const { page } = phone;
  const line = await withSlowLine(page, 100);
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  await openGroupProfile(page, group);
  return { page, line };
}

/** Looks at an element in every frame from now on; gives the function that tells what went wrong with it. */
async function watch(element: Locator): Promise<() => Promise<string[]>> {
  const faults = await element.evaluateHandle((node) => {
    const seen = new Set<string>();
    const look = () => {
      if (!node.isConnected) seen.add("gone");
      if (node.getAttribute("aria-disabled") === "true") seen.add("disabled");
      if (node.hasAttribute("readonly")) seen.add("not editable");
      requestAnimationFrame(look);
    };
    look();
    return seen;
  });
  return () => faults.evaluate((seen) => [...seen]);
}

test("what happens in another group takes nothing from the screen", async () => {
  const people = await Promise.all(
    ["Ann Lee", "Ben Lake", "Cat Hill", "Dan Wood"].map((name) =>
      Correspondent.register(app.server.origin, name),
    ),
  );
  const [ann, ben, cat, dan] = people as [
    Correspondent,
    Correspondent,
    Correspondent,
    Correspondent,
  ];
  // Only friends can be put into a group.
  for (const [one, friend] of [
    [ann, ben],
    [ann, cat],
    [ann, dan],
    [ben, cat],
    [ben, dan],
  ] as const) {
    await one.befriend(friend);
  }
  const create = (owner: Correspondent, members: readonly Correspondent[], groupName: string) =>
    owner.im.createGroup({
      memberUserIDs: members.map(({ id }) => id),
      groupInfo: { groupID: randomUUID(), groupName, groupType: 2, ex: "" },
    });
  const club = await create(ben, [ann, cat, dan], "Boat club");
  const other = await create(ann, [ben, cat, dan], "Other 0");
  const write = async (text: string) => {
    const message = await ben.im.createTextMessage(text);
    await ben.im.sendMessage({ recvID: "", groupID: club.groupID, message });
  };
  await write("First https://example.org/old");
  for (let line = 1; line <= 55; line += 1) await write(`Line ${line}`);
  await write("Then https://example.org/new");

  const phones = await Promise.all([ben, cat, dan].map((person) => openGroup(person, "Boat club")));
  const [managing, reading, meeting] = phones.map(({ page }) => page) as [Page, Page, Page];

  await button(managing, "Manage").click();
  await button(managing, "From a specific date").click();
  const date = managing.getByLabel("Start date (UTC, inclusive)");
  await date.fill("2026-0");

  await button(reading, /Media/).click();
  await reading.getByRole("tab", { name: "Links" }).click();
  await button(reading, "Load earlier history").click();
  const oldest = reading.getByRole("link", { name: "https://example.org/old" });
  await oldest.waitFor();

  await button(meeting, /^Members/).click();
  const row = button(meeting, /Cat Hill/);
  const watches = await Promise.all([watch(date), watch(oldest), watch(row)]);
  const rename = async (from: number, to: number) => {
    for (let turn = from; turn <= to; turn += 1) {
      const groupName = `Other ${turn}`;
      const heard = Promise.all(phones.map(({ line }) => line.arrival(groupName)));
      await ann.im.setGroupInfo({ groupID: other.groupID, groupName });
      await heard;
    }
  };
  await rename(1, 5);
  expect(await Promise.all(watches.map((faults) => faults()))).toEqual([[], [], []]);
  await date.pressSequentially("1-31");
  expect(await date.inputValue()).toBe("2026-01-31");

  await row.click();
  const ask = button(meeting, "Add Friend");
  await ask.click();
  const question = meeting.getByRole("dialog");
  const faults = await watch(ask);
  await rename(6, 8);
  await question.getByRole("button", { name: "Confirm" }).click();
  await button(meeting, "Request Sent").waitFor();
  await rename(9, 11);
  expect(await button(meeting, "Request Sent").count()).toBe(1);
  expect(await faults()).toEqual(["disabled"]);
  await Promise.all(people.map((person) => person.leave()));
});

test("whoever was muted for a while writes again as soon as that is over", async () => {
  const [ann, ben] = (await Promise.all(
    ["Ann Field", "Ben Field"].map((name) => Correspondent.register(app.server.origin, name)),
  )) as [Correspondent, Correspondent];
  await ann.befriend(ben);
  const groupInfo = { groupID: randomUUID(), groupName: "Choir", groupType: 2, ex: "" };
  const { groupID } = await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  const { page } = await openGroup(ben, "Choir");
  await button(page, "Back").click();
  await button(page, "Back").click();
  await page.getByRole("tab", { name: /^Chats/ }).click();
  await openChat(page, "Choir");

  const mutedSeconds = 5;
  await ann.im.changeGroupMemberMute({ groupID, userID: ben.id, mutedSeconds });
  const end = Date.now() + mutedSeconds * 1000;
  const notice = page.getByText("You cannot send messages in this group right now.");
  await notice.waitFor();
  await notice.waitFor({ state: "hidden" });
  expect(Date.now() - end).toBeLessThan(1000);
  await send(page, "Here I am");
  await bubble(page, "Here I am").waitFor();
  await Promise.all([ann, ben].map((person) => person.leave()));
});
