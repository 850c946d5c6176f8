import { afterAll, beforeAll, expect, test } from "vitest";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble } from "./chatSteps";
import { Finger } from "./finger";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let people: Correspondent[] = [];

beforeAll(async () => {
  const { origin } = app.server;
  people = await Promise.all(
    ["Ada", "Bob", "Cleo"].map((name) => Correspondent.register(origin, name)),
  );
  const [ada, bob, cleo] = people as [Correspondent, Correspondent, Correspondent];
  await bob.befriend(ada);
  await cleo.befriend(ada);
});
afterAll(() => Promise.all(people.map((person) => person.leave())));

/** Keeps the history of chats on the line until it is let go. Call it before signing in. */
async function withHeldHistory({ page }: Phone): Promise<() => void> {
  const asked = new Set<string>();
  let held: (() => void)[] | undefined = [];
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => {
      const { id, name } = JSON.parse(String(message));
      if (name === "getAdvancedHistoryMessageList") asked.add(id);
      server.send(message);
    });
    server.onMessage((message) => {
      if (held && asked.has(JSON.parse(String(message)).id)) held.push(() => socket.send(message));
      else socket.send(message);
    });
  });
  return () => {
    for (const send of held ?? []) send();
    held = undefined;
  };
}

test("a finger on a row meets that row, whatever comes in while it rests there", async () => {
  const [ada, bob, cleo] = people as [Correspondent, Correspondent, Correspondent];
  await cleo.write(ada, "Hello");
  for (let count = 1; count <= 60; count += 1) await bob.write(ada, `Stroke ${count}`);
  const phone = await app.openPhone();
  const { page } = phone;
  const letHistoryGo = await withHeldHistory(phone);
  await enterServer(phone);
  await signIn(phone, ada.name);
  await untilSignedIn(phone);
  const finger = await Finger.on(page);

  // Bob's chat would move down and make place for Cleo's.
  await finger.press(page.getByRole("button", { name: /^Bob,/ }));
  await cleo.write(ada, "Are you there?");
  await page
    .getByRole("tab", { name: /^Chats/ })
    .getByText("62")
    .waitFor();
  await finger.lift();

  const last = bubble(page, "Stroke 60");
  await last.waitFor();
  await finger.press(last);
  letHistoryGo();
  await page.getByRole("button", { name: "Reply", exact: true }).waitFor();
  await finger.lift();
  await bubble(page, "Stroke 59").waitFor();
  await page.getByRole("button", { name: "Reply", exact: true }).click();
  const answered = page.getByText("Reply to Bob").locator("..");
  await expect.poll(() => answered.innerText()).toContain("Stroke 60");
});
