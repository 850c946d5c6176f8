import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { OpenImEvent } from "../../core/openim/library/events";
import type {
  OpenImClientFrame,
  OpenImConnectionHandlers,
  OpenImServerFrame,
} from "../../core/openim/library/wire";
import { ServiceLink } from "./ServiceLink";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A link that is signed in to a service which answers nothing more by itself. */
async function openLink() {
  const told: OpenImEvent[] = [];
  const sent: OpenImClientFrame[] = [];
  let service!: OpenImConnectionHandlers;
  const link = new ServiceLink({
    transport: {
      connect(_address, handlers) {
        service = handlers;
        return { send: (frame) => sent.push(frame), close: () => undefined };
      },
    },
    newId: () => crypto.randomUUID(),
    now: Date.now,
    onEvents: (events) => told.push(...events),
    onServiceTime: () => undefined,
  });
  const accept = () => {
    service.onOpen();
    const login = sent.at(-1);
    service.onFrame({ type: "accepted" });
    sent.length = 0;
    return login;
  };
  const opened = link.open("ws://service", { userID: "ann", token: "token" });
  accept();
  await opened;
  told.length = 0;
  return {
    link,
    told,
    sent,
    accept,
    tell: (frame: unknown) => service.onFrame(frame as OpenImServerFrame),
  };
}

test("whoever ends a session on a silent line waits two seconds, not for an answer", async () => {
  const { link } = await openLink();
  const change = expect(link.call("deleteFriend", "ben", "op")).rejects.toMatchObject({
    code: 10000,
  });
  link.setListened(false);
  await vi.advanceTimersByTimeAsync(2000);
  await change;
});

test("a position that can't be read is not kept", async () => {
  const { link, tell, accept } = await openLink();
  for (const position of [7, -1, 1.5, "9", null]) tell({ type: "events", events: [], position });
  link.renew();
  expect(accept()).toMatchObject({ type: "login", position: 7 });
});

test("a sync that is repeated brings each message once, and those of other chats with the same id", async () => {
  const { told, tell } = await openLink();
  const inGroup = { clientMsgID: "one", groupID: "garden", sendID: "cleo", recvID: "" };
  const fromEve = { clientMsgID: "one", groupID: "", sendID: "eve", recvID: "ann" };
  for (const message of [fromEve, inGroup, fromEve]) {
    tell({ type: "events", events: [{ name: "OnRecvOfflineNewMessages", payload: [message] }] });
  }
  expect(told.map(({ payload }) => payload)).toEqual([[fromEve], [inGroup], []]);
});

test("a connection that is looked at has two seconds to answer, and more while anything still comes", async () => {
  const { link, told, tell } = await openLink();
  link.check();
  await vi.advanceTimersByTimeAsync(1900);
  tell({ type: "events", events: [] });
  await vi.advanceTimersByTimeAsync(1900);
  tell({ type: "pong" });
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toEqual([]);
  link.check();
  await vi.advanceTimersByTimeAsync(2000);
  expect(told).toEqual([{ name: "OnConnecting", payload: undefined }]);
});

test("a line that died silently is found within a minute, but not by a phone that slept through its answer", async () => {
  const { link, sent, told, tell } = await openLink();
  link.setInBackground(true);
  // Woken for a moment now and then, it reads the answer to its last ping after its overdue timers have run.
  for (let wakeUp = 0; wakeUp < 6; wakeUp += 1) {
    const asked = sent.length;
    vi.setSystemTime(Date.now() + 210_000);
    vi.runOnlyPendingTimers();
    if (asked > 0) tell({ type: "pong" });
  }
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(45_000);
  expect(told).toEqual([{ name: "OnConnecting", payload: undefined }]);
});

test("a dead line is found also in a hidden page, whose timers run once a minute", async () => {
  const { setTimeout, setInterval } = globalThis;
  vi.stubGlobal("setTimeout", (run: () => void) => setTimeout(run, 60_000));
  vi.stubGlobal("setInterval", (run: () => void) => setInterval(run, 60_001));
  const { link, told } = await openLink();
  link.check();
  await vi.advanceTimersByTimeAsync(180_000);
  vi.unstubAllGlobals();
  expect(told).toEqual([{ name: "OnConnecting", payload: undefined }]);
});

test("out of sight it says that it rests, unless two connections died of it", async () => {
  const { link, sent, accept, tell } = await openLink();
  const pingsOf = async (seconds: number) => {
    sent.length = 0;
    link.check();
    for (let second = 0; second < seconds; second += 1) {
      tell({ type: "pong" });
      await vi.advanceTimersByTimeAsync(1000);
    }
    return [...sent];
  };
  const ping = { type: "ping" };
  const resting = { type: "ping", rests: true };
  link.setInBackground(true);
  expect(await pingsOf(21)).toEqual([resting, resting]);
  link.setInBackground(false);
  expect(await pingsOf(21)).toEqual([ping, ping]);
  link.setInBackground(true);
  // Whoever signs in looks at the app.
  void link.open("ws://service", { userID: "ben", token: "token" });
  accept();
  expect(await pingsOf(1)).toEqual([ping]);
  link.setInBackground(true);
  for (const expected of [resting, resting, ping]) {
    sent.length = 0;
    link.check();
    expect(sent).toEqual([expected]);
    await vi.advanceTimersByTimeAsync(4000);
    accept();
  }
});

test("a refusal for a reason of tomorrow is told as one", async () => {
  const { link, told, tell } = await openLink();
  tell({ type: "refused", reason: "full" });
  expect(told).toEqual([{ name: "OnConnectRefused", payload: undefined }]);
  expect(link.isOpen).toBe(false);
});

test.each([null, "text", [null]])(
  "missed messages that are %j harm only themselves",
  async (payload) => {
    const { told, tell } = await openLink();
    const good = { name: "OnRecvOfflineNewMessages", payload: [{ clientMsgID: "good" }] };
    tell({ type: "events", events: [{ name: good.name, payload }, good] });
    expect(told).toEqual([{ name: good.name, payload }, good]);
  },
);
