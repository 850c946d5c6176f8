import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, composer, openChat, send } from "./chatSteps";
import { addIphoneRules } from "./iphone";
import { settled } from "./settled";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;
let carla: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben, carla] = await Promise.all([register("Ann"), register("Ben"), register("Carla")]);
  await ann.befriend(ben);
  await ann.befriend(carla);
  for (const text of ["First words", "Second words", "Third words"]) await ben.write(ann, text);
});
afterAll(() => Promise.all([ann, ben, carla].map((person) => person?.leave())));

type PhoneOptions = Parameters<typeof app.openPhone>[0];

async function enter(options?: PhoneOptions, prepare?: (page: Page) => Promise<unknown>) {
  const phone = await app.openPhone(options);
  if (prepare) {
    await prepare(phone.page);
    await phone.page.reload();
  }
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  return phone.page;
}

it("a short chat rests on the composer, however often it is opened", async () => {
  const page = await enter();
  const gap = async () => {
    const [last, field] = [bubble(page, "Third words"), composer(page)];
    const box = await last.boundingBox();
    return ((await field.boundingBox())?.y ?? 0) - (box ? box.y + box.height : 0);
  };
  for (let count = 1; count <= 4; count += 1) {
    await openChat(page, "Ben");
    await expect.poll(gap).toBeLessThan(40);
    await page.getByRole("button", { name: "Back" }).click();
  }
});

it('the second tap of a double one on "send" presses nothing else', async () => {
  const page = await enter();
  await openChat(page, "Carla");
  await composer(page).fill("Sent once");
  const sendButton = page.getByRole("button", { name: "Send message" });
  // Once the page has slid in.
  await sendButton.tap({ trial: true });
  const box = await sendButton.boundingBox();
  const place = { x: (box?.x ?? 0) + 22, y: (box?.y ?? 0) + 22 };
  await page.touchscreen.tap(place.x, place.y);
  await page.touchscreen.tap(place.x, place.y);
  await bubble(page, "Sent once").getByRole("img", { name: "Sent" }).waitFor();
  expect(await page.getByRole("button", { name: "Emoji", exact: true }).isVisible()).toBe(true);
  expect(await page.getByRole("group", { name: "Sent once" }).count()).toBe(1);
});

it("an iPhone's keyboard leaves the head of the chat and its end in sight", async () => {
  const page = await enter({ userAgent: "(iPhone; CPU iPhone OS 17_5)" }, addIphoneRules);
  await page.getByRole("tab", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: /^Appearance/ }).click();
  await page.getByRole("button", { name: "15 pt" }).click();
  await page.getByRole("button", { name: "Back" }).click();
  await page.getByRole("tab", { name: /^Chats/ }).click();
  await openChat(page, "Ben");
  await composer(page).tap();
  const view = () => page.evaluate("[visualViewport.offsetTop, visualViewport.height]");
  await expect.poll(view).toEqual([0, 544]);
  for (const shown of [
    page.getByRole("button", { name: "Back" }),
    bubble(page, "Third words"),
    composer(page),
  ]) {
    const foot = async () => {
      const box = await shown.boundingBox();
      return box && box.y >= 0 ? box.y + box.height : Number.POSITIVE_INFINITY;
    };
    await expect.poll(foot).toBeLessThanOrEqual(544);
  }
  // With smaller letters the page would be enlarged.
  expect(await composer(page).evaluate((field) => getComputedStyle(field).fontSize)).toBe("16px");
  // A held finger selects in fields alone.
  const selecting = (text: Locator) => text.evaluate((node) => getComputedStyle(node).userSelect);
  expect(await selecting(page.getByText("Third words").last())).toBe("none");
  expect(await selecting(composer(page))).toBe("text");
});

it("the emoji panel gives way to a keyboard that makes the page smaller", async () => {
  const page = await enter();
  await openChat(page, "Carla");
  await page.getByRole("button", { name: "Emoji", exact: true }).tap();
  const panel = page.locator("#pelio-chat-panel-slot").last();
  const height = async () => (await panel.boundingBox())?.height;
  await expect.poll(height).toBeGreaterThan(200);
  await composer(page).tap();
  await page.setViewportSize({ width: 390, height: 544 });
  await expect.poll(height).toBe(0);
});

it("once a file has gone out, its panel leaves without offering another", async () => {
  const page = await enter();
  await openChat(page, "Carla");
  await page.getByRole("button", { name: "Attachment" }).click();
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Choose File" }).click();
  const buffer = Buffer.from("%PDF-1.4");
  await (await chooser).setFiles([{ name: "Plan.pdf", mimeType: "application/pdf", buffer }]);
  const panel = page.locator("#pelio-chat-panel-slot").last();
  const send = panel.getByRole("button", { name: "Send", exact: true });
  await send.waitFor();
  const texts = await panel.evaluateHandle((slot) => {
    const texts: (string | null)[] = [];
    const watch = new MutationObserver(() => texts.push(slot.textContent));
    watch.observe(slot, { subtree: true, childList: true });
    return texts;
  });
  await send.click();
  await expect.poll(() => panel.textContent()).toBe("");
  expect((await texts.jsonValue()).join()).not.toContain("Choose File");
});

it("with a mouse and keys one types at once, and Enter sends", async () => {
  const page = await enter({ hasTouch: false, isMobile: false });
  await openChat(page, "Carla");
  await page.keyboard.type("One line");
  await page.keyboard.press("Shift+Enter");
  await page.keyboard.type("and another");
  expect(await composer(page).inputValue()).toBe("One line\nand another");
  await page.keyboard.press("Enter");
  await bubble(page, "One line").waitFor();

  // An Enter that ends a composition chooses its letters.
  const input = await page.context().newCDPSession(page);
  await input.send("Input.imeSetComposition", { text: "ni", selectionStart: 2, selectionEnd: 2 });
  await page.evaluate(`document.activeElement.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }))`);
  expect(await composer(page).inputValue()).toBe("ni");
  await input.send("Input.insertText", { text: "你" });
  await page.keyboard.press("Enter");
  await bubble(page, "你").waitFor();

  await bubble(page, "你").click();
  await input.send("Input.imeSetComposition", { text: "hao", selectionStart: 3, selectionEnd: 3 });
  expect(await composer(page).inputValue()).toBe("hao");
  await composer(page).fill("");

  await bubble(page, "One line").click({ button: "right" });
  await page.getByRole("button", { name: "Reply" }).click();
  await page.keyboard.type("My answer");
  await page.keyboard.press("Enter");
  await bubble(page, "My answer").getByText("One line").waitFor();
});

it("whoever presses a message with a screen reader at a computer stays there", async () => {
  const page = await enter({ hasTouch: false, isMobile: false });
  await openChat(page, "Ben");
  const message = bubble(page, "Second words");
  await message.focus();
  // As Chromium presses for one.
  await message.dispatchEvent("click", { detail: 1, buttons: 1 });
  expect(await message.evaluate((node) => node === document.activeElement)).toBe(true);
});

it("the key that opens a chat sends nothing that was left half-written there", async () => {
  const page = await enter({ hasTouch: false, isMobile: false });
  await openChat(page, "Carla");
  await page.keyboard.type("Half a");
  await page.getByRole("button", { name: "Back" }).click();
  await page.getByRole("button", { name: /^Carla,/ }).focus();
  await page.keyboard.down("Enter");
  await page.locator("textarea:focus").waitFor();
  // It is still held.
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  expect(await composer(page).inputValue()).toBe("Half a");
});

it("a mouse marks a message from its first letter", async () => {
  const page = await enter({ hasTouch: false, isMobile: false });
  await openChat(page, "Ben");
  const words = bubble(page, "Second words").getByText("Second words");
  const { x = 0, y = 0 } = (await settled(() => words.boundingBox())) ?? {};
  await page.mouse.move(x + 1, y + 9);
  await page.mouse.down();
  await page.mouse.move(x + 200, y + 9, { steps: 12 });
  await page.mouse.up();
  expect(await page.evaluate("String(getSelection())")).toContain("Second words");
});

it("who sends by keys on a touch screen goes on writing, and a finger opens no keyboard", async () => {
  const page = await enter();
  await openChat(page, "Ben");
  const isWriting = () =>
    composer(page).evaluate((field) => field === field.ownerDocument.activeElement);
  await composer(page).fill("By keys");
  await page.getByRole("button", { name: "Send message" }).focus();
  await page.keyboard.press("Enter");
  await bubble(page, "By keys").waitFor();
  expect(await isWriting()).toBe(true);

  await composer(page).fill("By finger");
  await composer(page).blur();
  await page.getByRole("button", { name: "Send message" }).tap();
  await bubble(page, "By finger").waitFor();
  expect(await isWriting()).toBe(false);
});

it("one writes on while a text is being sent again", async () => {
  let tries = 0;
  const page = await enter({ hasTouch: false, isMobile: false }, (opened) =>
    opened.routeWebSocket(/im/, (socket) => {
      const service = socket.connectToServer();
      socket.onMessage((frame) => {
        const { id, name } = JSON.parse(String(frame));
        if (name !== "sendMessage") return service.send(frame);
        tries += 1;
        // Only the first one gets an answer.
        if (tries === 1)
          socket.send(JSON.stringify({ type: "failure", id, code: 500, message: "" }));
      });
    }),
  );
  await openChat(page, "Ben");
  await page.keyboard.type("Refused");
  await page.keyboard.press("Enter");
  await bubble(page, "Refused").getByRole("button", { name: "Retry Sending" }).click();
  await composer(page).click();
  await page.keyboard.type("The next one");
  await page.keyboard.press("Enter");
  await bubble(page, "The next one").waitFor();
});

it("a failure is told as often as it happens, and with what went well", async () => {
  /** Carla gets the first words only. */
  const refuse = (page: Page) =>
    page.routeWebSocket(/im/, (socket) => {
      const service = socket.connectToServer();
      socket.onMessage((frame) => {
        const { id, name } = JSON.parse(String(frame));
        const isRefused = /^sendMessage/.test(name) && /(Second|Third) words/.test(String(frame));
        if (!isRefused) service.send(frame);
        else socket.send(JSON.stringify({ type: "failure", id, code: 500, message: "" }));
      });
    });
  const page = await enter({}, refuse);
  await openChat(page, "Ben");
  const told = page.getByRole("alert");
  await page.route(/delete_msgs/, (route) => route.fulfill({ status: 500, body: "{}" }));
  for (let count = 1; count <= 2; count += 1) {
    await choose(page, "Second words", "Delete");
    await page.getByRole("button", { name: "Delete", exact: true }).last().click();
    await told.getByText(/^Some messages could not be deleted/).waitFor();
    await told.waitFor({ state: "detached" });
  }

  await choose(page, "First words", "Select");
  await page.getByRole("checkbox", { name: /Second words/ }).click();
  await page.getByRole("checkbox", { name: /Third words/ }).click();
  await page.getByRole("button", { name: "Forward" }).click();
  await page
    .getByRole("button", { name: /^Carla/ })
    .last()
    .click();
  await told.getByText(/^Forwarded 1 .* to Carla\.\s+2 messages failed to forward/).waitFor();
});

it("a fast scroll goes on to the first message, and a pin leads there after sending", async () => {
  for (let count = 1; count <= 90; count += 1) await carla.write(ann, `No. ${count}, not short`);
  const page = await enter({ hasTouch: false, isMobile: false });
  await openChat(page, "Carla");
  await bubble(page, "No. 90,").waitFor();
  await page.mouse.move(195, 400);
  const first = page.getByRole("group", { name: "No. 1," });
  const scrollOn = async () => {
    for (let count = 1; count <= 30; count += 1) {
      await page.mouse.wheel(0, -600);
      await page.waitForTimeout(16);
    }
    return first.isVisible();
  };
  await expect.poll(scrollOn, { timeout: 20_000 }).toBe(true);
  // Beside the button that leads back, the rows take presses.
  const back = await page.getByRole("button", { name: "Latest Messages" }).boundingBox();
  const beside = `document.elementFromPoint(60, ${(back?.y ?? 0) + 20})`;
  expect(await page.evaluate(`${beside}.closest("#pelio-chat-panel-dock") === null`)).toBe(true);
  await choose(page, "No. 1,", "Pin");
  await page.getByRole("button", { name: "Pin message" }).click();
  await page.getByRole("button", { name: /^Pinned/ }).waitFor();

  // Another device knows only the end of the chat.
  const other = await enter();
  await openChat(other, "Carla");
  await send(other, "Something new");
  await bubble(other, "Something new").getByRole("img", { name: "Sent" }).waitFor();
  await other
    .getByRole("button", { name: /^Pinned/ })
    .first()
    .click();
  await other.getByRole("group", { name: "No. 1," }).waitFor();
  // A look at another tab of the browser.
  await other.evaluate(`for (const state of ["hidden", "visible"]) {
    Object.defineProperty(document, "visibilityState", { configurable: true, value: state });
    document.dispatchEvent(new Event("visibilitychange"));
  }`);
  await other
    .getByRole("button", { name: /^Pinned/ })
    .first()
    .waitFor();
  expect(await other.getByRole("group", { name: "No. 1," }).isVisible()).toBe(true);
  await other.getByRole("button", { name: "Latest Messages" }).click();
  await bubble(other, "Something new").waitFor();
});

it("a narrow screen shows the whole hint and what one types, and the newest message after the phone was turned", async () => {
  for (let count = 1; count <= 12; count += 1) {
    await carla.write(ann, `Turn ${count}, in words that take a line more on a narrow screen`);
  }
  const page = await enter({ viewport: { width: 195, height: 422 } });
  await openChat(page, "Carla");
  await expect.poll(async () => (await composer(page).boundingBox())?.width).toBeGreaterThan(100);
  await page.setViewportSize({ width: 320, height: 640 });
  const hidden = () => composer(page).evaluate((field) => field.scrollWidth - field.clientWidth);
  await expect.poll(hidden).toBe(0);

  const below = async () => {
    const [last, field] = [bubble(page, "Turn 12,"), composer(page)];
    const [box, fieldBox] = [await last.boundingBox(), await field.boundingBox()];
    return box && fieldBox ? fieldBox.y - box.y - box.height : Number.NaN;
  };
  await page.getByRole("button", { name: "Attachment" }).click();
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height });
    const gap = await settled(below);
    expect(gap).toBeGreaterThan(0);
    expect(gap).toBeLessThan(40);
  }
});

it("short texts go out as quickly as somebody sends them", async () => {
  const page = await enter();
  await openChat(page, "Carla");
  const texts = ["Yes", "Of course", "At eight"];
  for (const text of texts) {
    await composer(page).fill(text);
    await page.getByRole("button", { name: "Send message" }).tap();
  }
  for (const text of texts) await bubble(page, text).waitFor();
});
