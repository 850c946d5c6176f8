import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();

const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", typeof name === "string" ? { name, exact: true } : { name });

/** Somebody's phone, with the list of groups open. */
async function groupsOf({ name }: Correspondent, roundTripMs = 0): Promise<Page> {
  const phone = await app.openPhone();
  if (roundTripMs > 0) await withSlowLine(phone.page, roundTripMs);
  await enterServer(phone);
  await signIn(phone, name);
  await untilSignedIn(phone);
  await phone.page.getByRole("tab", { name: /^Contacts/ }).click();
  await button(phone.page, /^Groups/).click();
  return phone.page;
}

test("a stranger asks to join, is let in by a manager, and a changed rule lets the next one in at once", async () => {
  const people = await Promise.all(
    ["Ann Lee", "Ben Lake", "Cat Moor"].map((name) =>
      Correspondent.register(app.server.origin, name),
    ),
  );
  const [ann, ben, cat] = people as [Correspondent, Correspondent, Correspondent];
  const groupID = randomUUID();
  const groupInfo = { groupID, groupName: "Boat club", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [], groupInfo });
  const [owner, stranger] = await Promise.all([groupsOf(ann), groupsOf(ben)]);

  await button(stranger, /^Join a Group/).click();
  await stranger.getByLabel("Full Group ID").fill(` ${groupID} `);
  await button(stranger, "Find Group").click();
  await stranger.getByLabel("Request Message (Optional)").fill("I have a boat.");
  await button(stranger, "Send Join Request").click();
  await stranger.getByRole("dialog").getByRole("button", { name: "Confirm" }).click();
  await stranger.getByText(/^Your request is awaiting approval/).waitFor();
  expect(await button(stranger, "Send Join Request").isDisabled()).toBe(true);

  await button(owner, /^Boat club/).click();
  await button(owner, /^Join Requests/).click();
  await button(owner, /Ben Lake.*I have a boat\./s).click();
  await owner.getByLabel("Review Message (Optional)").fill("Welcome!");
  await button(owner, "Accept Request").click();
  await owner.getByRole("dialog").getByRole("button", { name: "Accept" }).click();
  await button(stranger, "Open Group Chat").waitFor();
  await owner.getByText("Welcome!").last().waitFor();
  await button(owner, "Back").click();
  await owner.getByText("No Pending Requests").waitFor();

  await button(owner, "Back").click();
  await button(owner, /^Join Rules/).click();
  // Another device changes the rule: what nobody has chosen here follows.
  for (const needVerification of [2, 0]) {
    await ann.im.setGroupInfo({ groupID, needVerification });
    const direct = button(owner, /^Allow Direct Joining/);
    const isDirect = String(needVerification === 2);
    await expect.poll(() => direct.getAttribute("aria-pressed")).toBe(isDirect);
  }
  expect(await owner.getByText(/^The join rule changed elsewhere/).count()).toBe(0);
  await button(owner, /^Allow Direct Joining/).click();
  await button(owner, "Save").click();
  await owner.getByText("Saved.").waitFor();

  // The rules are the managers' matter.
  await button(stranger, "Back").click();
  await stranger.getByLabel("Full Group ID").waitFor();
  await button(stranger, "Back").click();
  await button(stranger, /^Boat club/).click();
  await button(stranger, /^My group nickname/).waitFor();
  expect(await button(stranger, /^Join (Rules|Requests)/).count()).toBe(0);

  const next = await groupsOf(cat);
  await button(next, /^Join a Group/).click();
  await next.getByLabel("Full Group ID").fill(groupID);
  await next.keyboard.press("Enter");
  await button(next, "Join Group").click();
  await next.getByRole("dialog").getByRole("button", { name: "Confirm" }).click();
  await button(next, "Open Group Chat").click();
  await next.getByLabel("Message", { exact: true }).waitFor();
  await Promise.all(people.map((person) => person.leave()));
});

test("what is asked, answered or changed holds although its page is left at once", async () => {
  const ann = await Correspondent.register(app.server.origin, "Ann Bay");
  const ben = await Correspondent.register(app.server.origin, "Ben Bay");
  const groupID = randomUUID();
  const groupInfo = { groupID, groupName: "Bay club", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [], groupInfo });
  const [owner, stranger] = await Promise.all([groupsOf(ann, 500), groupsOf(ben, 500)]);
  const agree = async (page: Page, choice: string) => {
    await page.getByRole("dialog").getByRole("button", { name: choice }).click();
    await button(page, "Back").last().click();
  };

  await button(stranger, /^Join a Group/).click();
  await stranger.getByLabel("Full Group ID").fill(groupID);
  await button(stranger, "Find Group").click();
  await button(stranger, "Send Join Request").click();
  await agree(stranger, "Confirm");
  // The line breaks before anything was sent.
  await stranger.context().setOffline(true);
  await stranger.waitForTimeout(500);
  await stranger.context().setOffline(false);
  const asked = { groupIDs: [groupID], handleResults: [], offset: 0, count: 9 };
  const requests = () => ann.im.getGroupApplicationListAsRecipient(asked);
  await expect.poll(requests).toHaveLength(1);

  await button(owner, /^Bay club/).click();
  await owner.getByRole("switch", { name: "Public group" }).click();
  await button(owner, "Back").last().click();
  await expect.poll(() => ann.api.getGroupVisibility(groupID)).toMatchObject({ isPublic: true });
  await button(owner, /^Bay club/).click();
  await button(owner, /^Join Requests/).click();
  await button(owner, /Ben Bay/).click();
  // The button that was pressed shows that it works.
  await button(owner, "Reject Request").click();
  await owner.locator("[aria-busy=true]", { hasText: "Reject Request" }).waitFor();
  await owner.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
  await button(owner, "Accept Request").click();
  await agree(owner, "Accept");
  await owner.getByText("No Pending Requests").waitFor();
  await Promise.all([ann, ben].map((person) => person.leave()));
});

test("a group that came after its maker had gone back does not stand in the way of the next", async () => {
  const ann = await Correspondent.register(app.server.origin, "Ann Sea");
  const ben = await Correspondent.register(app.server.origin, "Ben Sea");
  await ann.befriend(ben);
  const page = await groupsOf(ann, 500);
  await button(page, "New").click();
  await page.getByLabel("Group Name").fill("Sea club");
  await button(page, "Create Group").click();
  const sheet = page.getByRole("dialog");
  await sheet.getByRole("button", { name: "Ben Sea", exact: true }).click();
  await sheet.getByRole("button", { name: "Done" }).click();
  await button(page, "Back").last().click();
  await button(page, /^.?Sea club/).waitFor();
  await button(page, "New").click();
  await page.getByLabel("Group Name").fill("Lake club");
  await Promise.all([ann, ben].map((person) => person.leave()));
});
