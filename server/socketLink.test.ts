import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { socketLink } from "./socketLink";

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** A client, and the seconds at which it was woken and given up. */
function connect({ answers = true, account = "ann", holds = 0 } = {}) {
  const pings: number[] = [];
  let endedAt: number | undefined;
  const now = () => Date.now() / 1000;
  const client = Object.assign(new EventEmitter(), {
    bufferedAmount: holds,
    send() {},
    ping() {
      pings.push(now());
      if (answers) client.emit("pong");
    },
    terminate() {
      endedAt = now();
      client.emit("close");
    },
  });
  const link = socketLink(client as unknown as WebSocket, new PassThrough());
  link.belongTo?.(account);
  link.send({ type: "accepted" });
  const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
  return { link, pings, pass, endedAt: () => endedAt };
}

test("a client that sleeps is woken every three and a half minutes, any other every 30 seconds", () => {
  const { link, pings, pass } = connect();
  pass(60);
  link.rest?.(true);
  pass(420);
  // It has looked at its line by itself.
  link.rest?.(true);
  pass(210);
  link.rest?.(false);
  pass(20);
  link.rest?.(false);
  pass(40);
  expect(pings).toEqual([30, 60, 270, 480, 690, 720, 750]);
});

test.each([
  { rests: false, seconds: 60 },
  { rests: true, seconds: 420 },
])("a silent client ends: %j", ({ rests, seconds }) => {
  const { link, pass, endedAt } = connect({ answers: false });
  link.rest?.(rests);
  pass(1000);
  expect(endedAt()).toBe(seconds);
});

test("whoever takes nothing on many connections loses them, and not somebody on a slow line", async () => {
  const slow = connect({ account: "ben", holds: 4_000_000 });
  const deaf = Array.from({ length: 100 }, () => connect({ account: "eve", holds: 700_000 }));
  const ended = () => deaf.filter(({ endedAt }) => endedAt() !== undefined).length;
  await expect.poll(ended).toBe(10);
  expect(slow.endedAt()).toBeUndefined();
});
