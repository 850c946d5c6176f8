import { afterEach, beforeEach, expect, it } from "vitest";
import { createTestService, type TestService } from "../../e2e/testService";
import { befriend, type Person, signUp, start } from "../im/peopleFixtures";
import { openPage } from "./pageFixtures";
import { ChatScroll } from "./state/ChatScroll";

let service: TestService;
let ann: Person;
let ben: Person;
const written = 60;

beforeEach(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([signUp(service, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
  await write("Text", written);
  // A device that has loaded nothing yet.
  await ann.session.logout();
  ann = await start(service, ann.account);
});
afterEach(async () => {
  await Promise.all([ann.session.logout(), ben.session.logout()]);
  await service.close();
});

async function write(word: string, count: number): Promise<void> {
  const recipient = { kind: "user" as const, id: ann.id };
  const { id: conversationId } = await ben.session.openConversation(recipient);
  for (let index = 1; index <= count; index += 1) {
    await ben.session.sendText({ conversationId, recipient, text: `${word} ${index}` });
  }
}

/** Ann's chat with Ben, which shows the history around a text that she has pinned. */
async function openAtPin(text: string) {
  const recipient = { kind: "user" as const, id: ben.id };
  const { id: conversationId, ...row } = await ann.session.openConversation(recipient);
  const opened = openPage(ann, { id: conversationId, ...row });
  const { page, history } = opened;
  const around = { conversationId, recipient, begin: 1 };
  const all = [
    ...(await ann.session.loadMessageWindow({ ...around, end: 40 })).items,
    ...(await ann.session.loadMessageWindow({ ...around, begin: 41, end: 80 })).items,
  ];
  const {
    clientMsgId,
    serverMsgId = "",
    sequence = 0,
  } = all.find((message) => message.kind === "text" && message.text === text) ?? {};
  if (!clientMsgId) throw new Error(`${text} is not there`);
  const message = { clientMsgId, serverMsgId, sequence };
  const chat = { conversationId, recipient };
  await ann.account.api.setMessagePin({ ...chat, message, visibility: "personal" });

  page.pins.setActive(true);
  await expect.poll(() => page.pins.getSnapshot().pins.length).toBe(1);
  const [pin] = page.pins.getSnapshot().pins;
  if (pin) await page.pins.locate(pin, page.messages);
  const shown = () =>
    page.pins
      .getSnapshot()
      .window?.items.flatMap((item) => (item.kind === "text" ? item.text : [])) ?? [];
  return { ...opened, all, shown, scroll: new ChatScroll(page, history, []) };
}

const END = { offset: 900, contentHeight: 1600, listHeight: 700 };
const ABOVE_END = { ...END, offset: 500 };

it("whoever reads on from a pin to the newest message is back in the chat", async () => {
  const { page, history, scroll, shown, settled } = await openAtPin("Text 20");
  history.follow();
  await settled();
  const readDown = async () => {
    scroll.onDragBegin(ABOVE_END);
    scroll.onScroll(END);
    await expect.poll(() => page.pins.getSnapshot().busy).toBe(false);
    scroll.onDragEnd(END);
  };
  // What was selected on the way would be lost.
  page.change({ selectMode: true });
  for (let drag = 0; drag < 4; drag += 1) await readDown();
  expect(shown().at(-1)).toBe(`Text ${written}`);
  page.change({ selectMode: false });

  // What came meanwhile is read on the way.
  await write("News", 30);
  await expect.poll(() => page.messages.at(-1)).toMatchObject({ text: "News 30" });
  await readDown();
  expect(shown().at(-1)).toBe("News 20");
  await readDown();
  expect(page.hasPinnedWindow).toBe(false);
  page.pins.setActive(false);
});

it("the history around a pin stays while nobody moves it, and until the chat itself is loaded", async () => {
  const { page, history, scroll, settled } = await openAtPin(`Text ${written - 5}`);
  scroll.onScroll(END);
  scroll.onDragBegin(ABOVE_END);
  scroll.onDragEnd(END);
  expect(page.hasPinnedWindow).toBe(true);
  history.follow();
  await settled();
  scroll.onDragEnd(END);
  expect(page.hasPinnedWindow).toBe(false);
  page.pins.setActive(false);
});

it("from a pin one reads back past messages that one has deleted", async () => {
  const { page, all, shown } = await openAtPin("Text 50");
  const isHidden = ({ sequence = 0 }) => sequence > 10 && sequence < 45;
  for (const message of all.filter(isHidden)) await ann.session.deleteMessage(message);
  for (let step = 0; step < 4; step += 1) await page.pins.more("older");
  expect(shown()[0]).toBe("Text 1");
  page.pins.setActive(false);
});
