import type { Browser, CDPSession, Locator, Page } from "playwright-core";
import { besideToolkit } from "./besideToolkit";
import type { Measurement } from "./Measurement";
import { PHONE, signIn } from "./signIn";
import { median } from "./timing";

const CHATS = 30;
/** Each opens another chat: one that was open before has its messages already. */
const ROUNDS = 12;

/** Generous: a busy machine and other chats change them by half. */
const AIMS = {
  "opening a chat": 6,
  "a letter in the field": 3,
  "sending a message": 6,
  "going back to the chats": 9,
};
type Step = keyof typeof AIMS;

/** The processor time of what people do most, against the least that the toolkit needs for the same. */
export function run(): Promise<Measurement[]> {
  const crowd = { conversations: CHATS, messagesEach: 40, unread: false };
  return besideToolkit("bench/bareChat.tsx", crowd, async (browser, served, servedBare) => {
    const app = await openPhone(browser);
    await signIn(app.page, served.origin);
    const bare = await openPhone(browser);
    await bare.page.goto(servedBare.origin);
    // What signing in still does would count.
    await app.page.waitForTimeout(3000);
    for (let round = 0; round < ROUNDS; round += 1) {
      await visitChat(app);
      await visitChat(bare);
    }
    if (process.env.DEBUG) console.log(app.times, bare.times);
    return Object.entries(AIMS).map(([name, aim]) => ({
      name: `processor time of ${name}, against the bare toolkit`,
      ratio: median(app.times[name as Step]) / median(bare.times[name as Step]),
      aim,
    }));
  });
}

interface Phone {
  readonly page: Page;
  readonly devtools: CDPSession;
  readonly times: Record<Step, number[]>;
}

async function openPhone(browser: Browser): Promise<Phone> {
  const context = await browser.newContext({ viewport: PHONE, hasTouch: true, locale: "en-US" });
  const page = await context.newPage();
  const devtools = await context.newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const times = {
    "opening a chat": [],
    "a letter in the field": [],
    "sending a message": [],
    "going back to the chats": [],
  };
  return { page, devtools, times };
}

async function visitChat(phone: Phone): Promise<void> {
  const { page } = phone;
  const button = (name: RegExp) => page.getByRole("button", { name });
  await page.bringToFront();
  // What was sent brings its chat to the top: the last one on the screen has not been open yet.
  await measure(phone, "opening a chat", await tapOn(button(/^Peer \d+, /).nth(7)), 1500);
  await page.getByRole("textbox").last().tap();
  await page.keyboard.press("h");
  await page.waitForTimeout(500);
  await measure(phone, "a letter in the field", () => page.keyboard.press("i"), 300);
  await measure(phone, "sending a message", await tapOn(button(/^Send/).last()), 1000);
  await measure(phone, "going back to the chats", await tapOn(button(/^Back/).last()), 1000);
}

/** Looks for the place before: only the tap itself may count. */
async function tapOn(target: Locator): Promise<() => Promise<void>> {
  const box = await target.boundingBox();
  if (!box) throw new Error(`${target} is not on the page.`);
  const touch = target.page().touchscreen;
  return () => touch.tap(box.x + box.width / 2, box.y + box.height / 2);
}

async function measure(
  { page, devtools, times }: Phone,
  step: Step,
  act: () => Promise<void>,
  restMs: number,
): Promise<void> {
  const before = await processorTime(devtools);
  await act();
  await page.waitForTimeout(restMs);
  times[step].push((await processorTime(devtools)) - before);
}

async function processorTime(devtools: CDPSession): Promise<number> {
  const { metrics } = await devtools.send("Performance.getMetrics");
  return metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN;
}
