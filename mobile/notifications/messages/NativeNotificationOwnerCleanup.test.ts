import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { scope } from "../notificationFixtures";
import { cleanupOperation } from "./CleanupPass";
import {
  clearMatchingNativeNotifications,
  clearOwnedNativeNotifications,
  scheduleCurrentNativeNotification,
} from "./clearNotifications";
import { NativeNotificationDeletionCleanup } from "./NativeNotificationDeletionCleanup";
import { NativeNotificationOwnerCleanup } from "./NativeNotificationOwnerCleanup";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const UNCONFIRMED = "本机通知清理仍有未确认任务。";
const TIMED_OUT = "连接超时，结果可能尚未确定，请重试。";

/** A system with notifications "ann-1", "ben-1" and so on, each named after its owner. */
function systemWith(...identifiers: string[]) {
  const shown = new Set(identifiers);
  const dismissed: string[] = [];
  /** What dismissing does for some of them in place of succeeding. */
  const faults = new Map<string, () => Promise<void>>();
  const dataOf = (identifier: string) => ({
    scopeKey: scope.scopeKey,
    generation: 1,
    conversationId: "chat",
    clientMsgId: identifier,
    ownerId: identifier.split("-")[0],
  });
  return {
    shown,
    dismissed,
    faults,
    presented: async () =>
      [...shown].map((identifier) => ({ identifier, data: dataOf(identifier) })),
    scheduled: async () => [],
    dismiss: async (identifier: string) => {
      dismissed.push(identifier);
      await faults.get(identifier)?.();
      shown.delete(identifier);
    },
    cancel: async () => undefined,
  };
}

describe("a retry", () => {
  it("removes what retired owners have shown, and nothing else", async () => {
    const system = systemWith("ann-1", "ann-2", "ben-1");
    const cleanup = new NativeNotificationOwnerCleanup(system);
    cleanup.retire("ann");
    await cleanup.retry();
    expect([...system.shown]).toEqual(["ben-1"]);
    expect(cleanup.canReserve("ann")).toBe(true);
  });

  it("goes on with later owners when one notification can't be removed, and tries that one again", async () => {
    const system = systemWith("ann-1", "ben-1");
    system.faults.set("ann-1", () => Promise.reject(new Error("busy")));
    const cleanup = new NativeNotificationOwnerCleanup(system);
    cleanup.retire("ann");
    cleanup.retire("ben");
    await expect(cleanup.retry()).rejects.toThrow(UNCONFIRMED);
    expect([...system.shown]).toEqual(["ann-1"]);
    system.faults.clear();
    await cleanup.retry();
    expect([...system.shown]).toEqual([]);
  });

  it("ends with its deadline, and leaves the next one free for the rest", async () => {
    const system = systemWith("ann-1", "ben-1");
    let answer = () => {};
    system.faults.set(
      "ann-1",
      () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    );
    const cleanup = new NativeNotificationOwnerCleanup(system);
    cleanup.retire("ann");
    cleanup.retire("ben");
    const first = expect(cleanup.retry()).rejects.toThrow(TIMED_OUT);
    await vi.advanceTimersByTimeAsync(5000);
    await first;
    const second = cleanup.retry();
    await vi.advanceTimersByTimeAsync(0);
    expect([...system.shown]).toEqual(["ann-1"]);
    answer();
    await second;
    expect([...system.shown]).toEqual([]);
  });

  it("waits for a notification that is still on its way", async () => {
    const system = systemWith();
    const cleanup = new NativeNotificationOwnerCleanup(system);
    const ticket = cleanup.reserve("ann");
    cleanup.retire("ann");
    const retry = cleanup.retry();
    await vi.advanceTimersByTimeAsync(100);
    system.shown.add("ann-late");
    if (ticket) await cleanup.settle(ticket, "ann-late");
    await retry;
    expect([...system.shown]).toEqual([]);
  });
});

it("takes back what became stale while it was shown, and confirms every step once", async () => {
  const system = systemWith("ann-1");
  const cleanup = new NativeNotificationOwnerCleanup(system);
  const ticket = cleanup.reserve("ann");
  if (ticket) await cleanup.settle(ticket, "ann-1", true);
  await cleanup.retry();
  expect(system.dismissed).toEqual(["ann-1"]);
});

it("has room for 256 notifications of 64 owners", () => {
  const cleanup = new NativeNotificationOwnerCleanup(systemWith());
  for (let index = 0; index < 64; index += 1) cleanup.reserve(`owner-${index}`);
  expect(cleanup.canReserve("one more")).toBe(false);
  for (let index = 64; index < 256; index += 1) cleanup.reserve("owner-1");
  expect(cleanup.canReserve("owner-1")).toBe(false);
});

it("refuses the 17th pass of a system that answers no more", async () => {
  const port = {};
  const hang = () => cleanupOperation(port, (pass) => pass.call(() => new Promise(() => {})));
  for (let index = 0; index < 16; index += 1) hang();
  await expect(hang().logical).rejects.toThrow(UNCONFIRMED);
});

it("chooses again when the turn of a notification comes", async () => {
  const system = systemWith("ann-1", "ann-2");
  let asked = 0;
  await clearMatchingNativeNotifications(system, scope.scopeKey, ({ clientMsgId }) => {
    asked += 1;
    return clientMsgId === "ann-1" || asked <= 2;
  });
  expect([...system.shown]).toEqual(["ann-2"]);
});

it("removes all that one owner has shown while they are to go", async () => {
  const system = systemWith("ann-1", "ben-1");
  await clearOwnedNativeNotifications(system, "ann", () => false);
  expect(system.shown.size).toBe(2);
  await clearOwnedNativeNotifications(system, "ann");
  expect([...system.shown]).toEqual(["ben-1"]);
});

it("takes back a notification that nobody wants any more when it is there", async () => {
  const system = systemWith();
  const make = async () => {
    system.shown.add("ann-1");
    return "ann-1";
  };
  const isWanted = () => system.shown.size === 0;
  const shown = await scheduleCurrentNativeNotification(make, isWanted, system.dismiss);
  expect([shown, system.shown.size]).toEqual([undefined, 0]);
});

it("reports a deletion until it is confirmed", () => {
  const cleanup = new NativeNotificationDeletionCleanup();
  const capture = (revision: number) => cleanup.capture("owner", "scope", 1, revision);
  expect([0, 0, 3, 3].map((revision) => capture(revision).deletionChanged)).toEqual([
    false,
    false,
    true,
    true,
  ]);
  const earlier = capture(3);
  const later = capture(4);
  earlier.confirm();
  expect(capture(4).deletionChanged).toBe(true);
  later.confirm();
  expect(capture(4).deletionChanged).toBe(false);
});
