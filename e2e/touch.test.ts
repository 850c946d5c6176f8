import { afterAll, beforeAll, test } from "vitest";
import { withApp } from "./app";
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
});
afterAll(() => Promise.all(people.map((person) => person.leave())));

test("a finger on a row meets that row, whatever comes in while it rests there", async () => {
  const [ada, bob, cleo] = people as [Correspondent, Correspondent, Correspondent];
  await bob.befriend(ada);
  await cleo.befriend(ada);
  await cleo.write(ada, "Hello");
  for (let count = 1; count <= 20; count += 1) await bob.write(ada, `Stroke ${count}`);
  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, ada.name);
  await untilSignedIn(phone);
  const finger = await Finger.on(page);

  // Bob's chat would move down and make place for Cleo's.
  await finger.press(page.getByRole("button", { name: /^Bob,/ }));
  await cleo.write(ada, "Are you there?");
  await page
    .getByRole("tab", { name: /^Chats/ })
    .getByText("22")
    .waitFor();
  await finger.lift();

  // The list would move up, and take the message from under the finger.
  const last = bubble(page, "Stroke 20");
  await last.waitFor();
  await finger.press(last);
  await bob.write(ada, "Stroke 21");
  const reply = page.getByRole("button", { name: "Reply", exact: true });
  await reply.waitFor();
  await finger.lift();
  await bubble(page, "Stroke 21").waitFor();
  await reply.click();
  await page.getByText("Reply to Bob").locator("..").getByText("Stroke 20").waitFor();
});
