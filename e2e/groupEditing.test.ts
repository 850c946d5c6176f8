import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();

const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

async function groupOf({ name }: Correspondent, group: RegExp): Promise<Page> {
  const phone = await app.openPhone();
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  await phone.page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(phone.page, /^Groups/).click();
  await button(phone.page, group).click();
  return phone.page;
}

test("what an owner changes about a group shows on the other phones without a reload", async () => {
  const people = await Promise.all(
    ["Ann Lee", "Ben Lake"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  const [ann, ben] = people as [Correspondent, Correspondent];
  const groupInfo = { groupID: randomUUID(), groupName: "Boat club", groupType: 2, ex: "" };
  await ann.befriend(ben);
  await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  const [owner, member] = await Promise.all([
    groupOf(ann, /^Boat club/),
    groupOf(ben, /^Boat club/),
  ]);

  await button(owner, "Manage").click();
  await button(owner, /^Edit Group Info/).click();
  await owner.getByLabel("Group Name").fill("Row\u0007boats");
  await button(owner, "Save").click();
  await owner.getByText("Check your input and try again.").waitFor();
  await owner.getByLabel("Group Name").fill("Row boats");
  await owner.getByLabel("Announcement").fill("On Sunday at ten.");
  await button(owner, "Save").click();
  await member.getByRole("heading", { name: "Row boats" }).waitFor();
  await member.getByText("On Sunday at ten.").waitFor();
  await owner.getByText("The operation result is confirmed.").waitFor();
  // What nobody is editing follows the group.
  for (const groupName of ["Sail boats", "Row boats"]) {
    await ann.im.setGroupInfo({ groupID: groupInfo.groupID, groupName });
    await expect.poll(() => owner.getByLabel("Group Name").inputValue()).toBe(groupName);
  }
  expect(await owner.getByText(/^Group info has changed/).count()).toBe(0);
  await button(owner, "Back").click();

  // A choice that is not saved yet stays while the group changes.
  await button(owner, "From a specific date").click();
  await owner.getByLabel("Start date (UTC, inclusive)").fill("2026-01-02");
  // The click of a finger comes after the question, and must not answer it.
  await owner.getByRole("switch", { name: "Hide member list" }).tap();
  await owner.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
  await owner.getByRole("switch", { name: "Group-wide Mute" }).click();
  await owner.getByRole("dialog").getByRole("button", { name: "Confirm" }).click();
  const mute = owner.getByRole("switch", { name: "Group-wide Mute" });
  await expect.poll(() => mute.getAttribute("aria-checked")).toBe("true");
  const date = owner.getByLabel("Start date (UTC, inclusive)");
  await expect.poll(() => date.isEditable()).toBe(true);
  expect(await date.inputValue()).toBe("2026-01-02");
  await button(owner, "Save").click();
  await owner.getByText("Saved", { exact: true }).waitFor();

  await button(owner, "Group Photo").click();
  const colour = { r: 20, g: 90, b: 200 };
  const buffer = await sharp({
    create: { width: 300, height: 300, channels: 3, background: colour },
  })
    .png()
    .toBuffer();
  const chooser = owner.waitForEvent("filechooser");
  await button(owner, "Choose Image").click();
  await (await chooser).setFiles({ name: "photo.png", mimeType: "image/png", buffer });
  await button(owner, "Save Photo").click();
  await owner.getByText("Group photo updated.").waitFor();
  await button(owner, "Remove Photo").waitFor();

  // Nothing but its row among the chats leads to the chat of a group.
  await button(member, "More").click();
  await button(member, "Clear all history").click();
  await member.getByRole("dialog").getByRole("button", { name: "Clear" }).click();
  await member.getByText("All chat history cleared").waitFor();
  await button(member, "Back").click();
  await button(member, "Back").click();
  await member.getByRole("tab", { name: /^Chats/ }).click();
  await button(member, /^Row boats/).click();
  await member.getByText("No Messages Yet").waitFor();
  await Promise.all(people.map((person) => person.leave()));
});
