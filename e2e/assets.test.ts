import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();

test("a chat tells of its links, also of those far back, and of the groups in common", async () => {
  const people = await Promise.all(
    ["Ann Lee", "Ben Lake"].map((name) => Correspondent.register(app.server.origin, name)),
  );
  const [ann, ben] = people as [Correspondent, Correspondent];
  await ben.befriend(ann);
  const groupInfo = { groupID: randomUUID(), groupName: "Boat club", groupType: 2, ex: "" };
  await ann.im.createGroup({ memberUserIDs: [ben.id], groupInfo });
  await ben.write(ann, "First https://example.org/old and https://example.org/older.");
  for (let count = 1; count <= 60; count += 1) await ben.write(ann, `Line ${count}`);
  await ben.write(ann, "Look: https://example.org/new!");

  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, "Ann Lee");
  await untilSignedIn(phone);
  await page.getByRole("tab", { name: /^Contacts/ }).click();
  await page.getByRole("button", { name: "Ben Lake", exact: true }).click();
  await page.getByRole("button", { name: /Media/ }).click();
  await page.getByRole("tab", { name: "Links" }).click();
  await page.getByRole("link", { name: "https://example.org/new" }).waitFor();
  await page.getByRole("button", { name: "Load earlier history" }).click();
  await page.getByRole("link", { name: "https://example.org/older" }).waitFor();
  expect(await page.getByRole("link", { name: /example\.org/ }).count()).toBe(3);

  await page.getByRole("tab", { name: "Groups", exact: true }).click();
  await page.getByRole("button", { name: "Boat club" }).click();
  await page.getByRole("heading", { name: "Boat club" }).waitFor();
  await Promise.all(people.map((person) => person.leave()));
});
