import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { FakeSession } from "../notificationFixtures";
import { NativeReadNotificationCleanup } from "./NativeReadNotificationCleanup";

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
});

function cleanup() {
  const passes: number[] = [];
  const session = new FakeSession();
  const reads = new NativeReadNotificationCleanup({
    snapshot: () => session.snapshot,
    userId: () => "me",
    presented: async () => {
      passes.push(Date.now() - 1000);
      await new Promise((resolve) => setTimeout(resolve, 10));
      return [];
    },
    scheduled: async () => [],
    dismiss: async () => undefined,
    cancel: async () => undefined,
    issue: () => undefined,
  });
  return { passes, reads };
}

it("looks a few times a second, however often the lists change", async () => {
  const { passes, reads } = cleanup();
  for (let change = 0; change < 100; change += 1) {
    reads.onListChange();
    await vi.advanceTimersByTimeAsync(10);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(passes).toEqual([0, 200, 400, 600, 800, 1000]);
});

it("looks once more for all that is asked while it looks", async () => {
  const { passes, reads } = cleanup();
  void reads.reconcile();
  void reads.reconcile();
  void reads.reconcile();
  await vi.advanceTimersByTimeAsync(100);
  expect(passes).toHaveLength(2);
});
