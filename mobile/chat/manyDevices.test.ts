import { afterEach, expect, it, vi } from "vitest";
import type { ChatMessage } from "../../core/messages/chatMessage";
import type { OpenImTransport } from "../../core/openim/library/wire";
import { createTestService, type TestService } from "../../e2e/testService";
import { seededRandom } from "../../lib/seededRandom";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { directTransport } from "../../server/im/service";
import { type Person, signUp, start, textOf } from "../im/peopleFixtures";
import { Crowd, type Device } from "./crowdFixtures";

/** Longer and other runs by hand. */
const firstSeed = Number(process.env.DEVICES_SEED ?? 1);
const runs = Number(process.env.DEVICES_RUNS ?? 2);
const STEPS = Number(process.env.DEVICES_STEPS ?? 150);

const NAMES = ["Ann", "Ben", "Cleo", "Dan", "Eve", "Finn"];
const STEP_MS = 10;
const LONGEST_WAY_MS = 80;

interface Read {
  readonly lines: string[];
  readonly quotes: string[];
}

let service: TestService;
let random: (below: number) => number;
/** Nothing is slow while people get ready. */
let isSlow = false;

afterEach(() => {
  vi.useRealTimers();
});

/** Lets time pass: timers run, and what they start gets its turns. */
async function pass(milliseconds: number): Promise<void> {
  for (let passed = 0; passed < milliseconds; passed += STEP_MS) {
    vi.advanceTimersByTime(STEP_MS);
    for (let turn = 0; turn < 4; turn += 1) await new Promise(setImmediate);
  }
}

async function finish<Result>(task: Promise<Result>): Promise<Result> {
  let isDone = false;
  const done = () => {
    isDone = true;
  };
  task.then(done, done);
  while (!isDone) await pass(STEP_MS);
  return task;
}

async function passUntil(isThere: () => boolean, seconds: number): Promise<boolean> {
  for (let passed = 0; passed < seconds * 10 && !isThere(); passed += 1) await pass(100);
  return isThere();
}

/** Everything takes its time, each time another, and keeps its order. */
function unevenWay() {
  let last = 0;
  return (run: () => void) => {
    last = Math.max(last, Date.now() + (isSlow ? random(LONGEST_WAY_MS) : 0));
    if (last <= Date.now()) run();
    else setTimeout(run, last - Date.now());
  };
}

function uneven(transport: OpenImTransport): OpenImTransport {
  return {
    connect(address, { onOpen, onFrame, onClose }) {
      const [there, back] = [unevenWay(), unevenWay()];
      const connection = transport.connect(address, {
        onOpen: () => back(onOpen),
        onFrame: (frame) => back(() => onFrame(frame)),
        onClose: () => back(onClose),
      });
      return {
        send: (frame) => there(() => connection.send(frame)),
        close: () => there(() => connection.close()),
      };
    },
  };
}

const unevenLine = {
  fetch: (async (...request) => {
    const way = () => new Promise<void>((arrive) => unevenWay()(arrive));
    await way();
    const response = await service.fetch(...request);
    await way();
    return response;
  }) as typeof fetch,
  library: () => createOpenImLibrary({ transport: uneven(directTransport(service.hub)) }),
};

it.each(Array.from({ length: runs }, (_, run) => firstSeed + run))(
  "six people on eight devices see the same, whatever breaks, changes and comes back (seed %i)",
  async (seed) => {
    random = seededRandom(seed);
    isSlow = false;
    vi.useFakeTimers({
      // The server measures its turns: with the true clock a busy machine would make it slow in the time played.
      toFake: ["Date", "performance", "setTimeout", "clearTimeout", "setInterval", "clearInterval"],
    });
    service = createTestService();
    const people: Person[] = [];
    for (const name of NAMES) people.push(await signUp(unevenLine, name));
    const [ann, ben] = people as [Person, Person];
    const admin = await service.device(ann.account.auth);
    const crowd = new Crowd([ann, ...people.slice(1)], admin, service, random);
    await finish(crowd.gather());
    for (const person of [...people, ...(await finish(secondDevices(ann, ben)))]) {
      await finish(crowd.add(person));
    }

    isSlow = true;
    for (let step = 0; step < STEPS; step += 1) {
      crowd.act();
      await pass(random(300));
    }
    await finish(crowd.settle());
    await pass(2000);

    const devices = [...crowd.devices];
    const all = new Map<string, Read>();
    for (const { id, account } of people) {
      const fresh = await finish(crowd.add(await finish(start(unevenLine, account))));
      await finish(readAll(fresh));
      all.set(id, { lines: lines(fresh), quotes: quotes(fresh) });
    }
    const lengths = [...all.values()].map((read) => read.lines.length);
    expect(Math.max(...lengths)).toBeGreaterThan(STEPS / 4);
    // Nobody reloads anything: what is loaded is the end of what there is, without a hole.
    const expected = ({ person }: Device) => all.get(person.id)?.lines ?? [];
    const end = (device: Device) => {
      const { length } = lines(device);
      return length > 0 ? expected(device).slice(-length) : expected(device);
    };
    const isSame = (device: Device) => lines(device).join("\n") === end(device).join("\n");
    await passUntil(() => devices.every(isSame), 60);
    for (const device of devices) {
      expect(lines(device), device.person.id).toEqual(end(device));
      await finish(readAll(device));
      expect(lines(device)).toEqual(expected(device));
      expect(quotes(device)).toEqual(all.get(device.person.id)?.quotes);
      expect(device.page.page.messages.map(({ status }) => status)).not.toContain("sending");
    }
    await finish(Promise.all(crowd.devices.map(({ person }) => person.session.logout())));
    await service.close();
  },
  // It takes seconds, and on a busy machine minutes.
  600_000,
);

const secondDevices = (...people: Person[]) =>
  Promise.all(people.map(({ account }) => start(unevenLine, account)));

async function readAll({ page: { history, page } }: Device): Promise<void> {
  const isBusy = () => page.getSnapshot().historyLoading || page.getSnapshot().bridging;
  for (let tries = 0; tries < 200; tries += 1) {
    if (page.getSnapshot().historyFailed) history.retry();
    else if (history.canLoadOlder) await history.loadOlder();
    else if (!isBusy() && page.getSnapshot().historyInitialized) return;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

/** What a person reads, a line for each message that has arrived. */
function lines({ page }: Device): string[] {
  return page.page.messages
    .filter(({ status }) => status === "server-confirmed")
    .map((message) => `${message.sequence} ${textOf(message)}${quoteOf(message)}`);
}

function quoteOf(message: ChatMessage): string {
  if (message.kind !== "text" || !message.replyTo) return "";
  const { state, sequence } = message.replyTo;
  // Of a message that was taken back and then cleared, only some devices know both.
  return ` > ${sequence}${state === "available" ? "" : " gone"}`;
}

/** What is quoted, as it reads once it is loaded as well. */
function quotes({ page }: Device): string[] {
  return page.page.messages.flatMap((message) => {
    const quote = message.kind === "text" ? message.replyTo : undefined;
    return quote?.state === "available" && message.sequence
      ? `${message.sequence} > ${quote.text}`
      : [];
  });
}
