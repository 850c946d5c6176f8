import { afterAll, beforeAll, expect, it } from "vitest";
import { type Phone, withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, openChat, send } from "./chatSteps";
import { enterServer, signIn, untilSignedIn } from "./steps";
import { translate } from "./translation";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  for (let count = 1; count <= 60; count += 1) {
    const [writer, reader] = count % 3 ? [ben, ann] : [ann, ben];
    const text = count % 2 ? `No. ${count}: well 😀 done ❤️ all` : `No. ${count}: plain`;
    await writer.write(reader, text);
  }
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));

async function openTranslated(): Promise<Phone> {
  const phone = await app.openPhone({ hasTouch: false, isMobile: false });
  const { page } = phone;
  await translate(page);
  await page.reload();
  await enterServer(phone);
  await signIn(phone, "Ann");
  await untilSignedIn(phone);
  await openChat(page, "Ben");
  await bubble(page, "No. 60:").waitFor();
  return phone;
}

it("goes on while the browser translates it", async () => {
  const phone = await openTranslated();
  const { page } = phone;
  await page.mouse.move(195, 400);
  for (const way of [-1, 1, -1, 1]) {
    for (let step = 1; step <= 25; step += 1) {
      await page.mouse.wheel(0, way * 300);
      await page.waitForTimeout(30);
    }
  }
  await choose(page, "No. 57:", "Edit Message");
  await page.getByRole("textbox").last().fill("Nothing to laugh about");
  await page.getByRole("button", { name: "Save" }).click();
  await bubble(page, "Nothing to laugh about").getByText("edited").waitFor();
  await send(page, "And 😀 on");
  await bubble(page, "And 😀 on").waitFor();
  expect(phone.errors.filter((error) => !error.includes("404"))).toEqual([]);
});

it("draws a translated chat anew after an error", async () => {
  const { page } = await openTranslated();
  await page.evaluate(() => {
    const dates = Intl.DateTimeFormat.prototype;
    const format = Object.getOwnPropertyDescriptor(dates, "format") as PropertyDescriptor;
    const get = () => {
      throw new Error("No time today");
    };
    Object.defineProperty(dates, "format", { configurable: true, get });
    Object.assign(window, { mend: () => Object.defineProperty(dates, "format", format) });
  });
  await ben.write(ann, "What time is it?");
  const failure = page.getByRole("alert").filter({ hasText: "Unable to load. Tap to retry" });
  await failure.waitFor();
  await page.evaluate("mend()");
  await page.getByRole("button", { name: "Reload", exact: true }).click();
  await bubble(page, "What time is it?").waitFor();
  await send(page, "Time to go on");
  await bubble(page, "Time to go on").getByRole("img", { name: "Sent" }).waitFor();
});
