import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { groupInvitationLink } from "../core/social/contacts/groupInvitationLink";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();

test("a friend is muted and an invitation accepted, also when the page is left at once", async () => {
  const people = await Promise.all(
    ["Ann Reed", "Ben Reed"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  const [ann, ben] = people as [Correspondent, Correspondent];
  await ben.befriend(ann);
  const group = (owner: Correspondent, groupName: string) =>
    owner.im.createGroup({
      memberUserIDs: [],
      groupInfo: { groupID: randomUUID(), groupName, groupType: 2, ex: "" },
    });
  const { groupID, createTime } = await group(ben, "Rowers");
  await ben.im.setGroupInfo({ groupID, needVerification: 2 });
  const { instanceId } = await ben.api.discover();
  const invitation = { instanceId, groupId: groupID, groupCreatedAtMs: createTime, name: "Rowers" };
  await ben.write(ann, groupInvitationLink({ ...invitation, presentation: "link" }));
  // Newer chats fill the first page of the list: the one with Ben has to be opened first.
  for (let count = 0; count < 30; count += 1) await group(ann, `Group ${count}`);

  const phone = await app.openPhone();
  const { page } = phone;
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  await withSlowLine(page, 600);
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await button("Ben Reed").click();
  await button("Mute").click();
  await button("Back").click();
  const chat = () => ann.im.getOneConversation({ sourceID: ben.id, sessionType: 1 });
  await expect.poll(async () => (await chat()).recvMsgOpt).toBe(2);

  await page.getByRole("tab", { name: /^Chats/ }).click();
  await button("New").click();
  await button("Ben Reed").click();
  await button(/^Rowers/).click();
  // Joining takes its time, and nobody should take the tap for lost.
  await page.locator("[aria-busy=true]", { hasText: "Rowers" }).waitFor();
  await button("Back").click();
  const groups = () => ann.im.getJoinedGroupListPage({ offset: 0, count: 50 });
  await expect.poll(async () => JSON.stringify(await groups())).toContain("Rowers");
  await Promise.all(people.map((person) => person.leave()));
});
