/*
 * Runs NativeFcmHealth on a fake clock, with a relay and a notification source that are plain
 * functions. The helper device() collects the probe ids and views, and its arrive() plays the push
 * that answers the latest probe. The tests then move the clock and compare the views and the
 * number of probes. The table at the end checks separately how an event id is read from the
 * identifier of a presented notification.
 */
import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { androidPresentedFcmEventId } from "../messages/relayAuthorization";
import { type FcmHealthView, NativeFcmHealth } from "./NativeFcmHealth";

beforeEach(() => {
  // Date.now is faked as well, so times computed in the expectations match to the millisecond.
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

const binding = { bindingId: randomUUID(), revision: 3 };

/**
 * The binding lasts a day unless a test says otherwise, so that its end does not shorten a proof.
 */
function device(expiresInMs = 86_400_000) {
  const state = {
    views: [] as FcmHealthView[],
    probes: [] as string[],
    listeners: new Set<(notification: unknown) => void>(),
    answer: async () => {},
  };
  const health = new NativeFcmHealth({
    ...binding,
    expiresAtMs: Date.now() + expiresInMs,
    randomUUID,
    // No jitter: the pauses are exactly the computed ones.
    random: () => 0,
    request: (probeId) => {
      state.probes.push(probeId);
      // Looked up at the time of the call, so a test can replace the answer after the device is
      // made.
      return state.answer();
    },
    subscribe: (listener) => {
      state.listeners.add(listener);
      return { remove: () => void state.listeners.delete(listener) };
    },
    current: () => true,
    changed: (view) => state.views.push(view),
  });
  // Builds a push that fits the latest probe; the fields in change overwrite it to make one that
  // does not fit.
  const arrive = (change: object = {}) => {
    const probeId = state.probes.at(-1);
    const data = { schemaVersion: 1, kind: "velmar-relay-probe", ...binding, probeId, ...change };
    const notification = { request: { trigger: { type: "push" }, content: { data } } };
    // Copied first, because a fitting push removes its listener during the loop.
    for (const listener of [...state.listeners]) listener(notification);
  };
  return { health, state, arrive };
}

it("a push that arrives proves for five minutes that others do, and is repeated before", async () => {
  const { health, state, arrive } = device();
  health.setForeground(true);
  expect(state.views).toEqual([{ phase: "unavailable", reason: "expired" }, { phase: "checking" }]);
  // The binding has revision 3, so this push belongs to another one; the next has a foreign probe
  // id. Neither may end the check.
  arrive({ revision: 2 });
  arrive({ probeId: randomUUID() });
  expect(health.view.phase).toBe("checking");
  arrive();
  expect(health.view).toEqual({ phase: "available", verifiedUntilMs: Date.now() + 300_000 });
  // The renewal starts at 240 s while the proof still holds, so the view does not fall back to
  // checking. Unanswered, it times out at 252 s and takes away the proof, 48 s before its end.
  await vi.advanceTimersByTimeAsync(240_000);
  expect(state.probes).toHaveLength(2);
  expect(health.view.phase).toBe("available");
  await vi.advanceTimersByTimeAsync(12_000);
  expect(health.view).toEqual({ phase: "unavailable", reason: "timeout" });
});

it("a proof ends with its binding", async () => {
  const { health, arrive } = device(120_000);
  health.setForeground(true);
  arrive();
  // The binding ends after 120 s, earlier than the usual 300 s of a proof.
  expect(health.view).toMatchObject({ verifiedUntilMs: Date.now() + 120_000 });
});

it("failures are repeated after longer and longer pauses, one request at a time", async () => {
  const { health, state } = device();
  state.answer = () => Promise.reject(new Error("Refused"));
  health.setForeground(true);
  const starts: number[] = [];
  for (let elapsed = 0; elapsed <= 3_000_000; elapsed += 10_000) {
    // Notes the time at which a new probe is first seen, on a grid of 10 s; the rounding to
    // minutes below absorbs the grid.
    if (state.probes.length > starts.length) starts.push(elapsed);
    await vi.advanceTimersByTimeAsync(10_000);
  }
  const pauses = starts.slice(1).map((start, index) => start - (starts[index] ?? 0));
  // The fifth pause would be 16 minutes by doubling and is cut to 15.
  expect(pauses.map((pause) => Math.round(pause / 60_000))).toEqual([1, 2, 4, 8, 15, 15]);
});

it("nothing is asked in the background, and nothing listens after the end", async () => {
  const { health, state } = device();
  health.setForeground(true);
  health.setForeground(false);
  expect(health.view).toEqual({ phase: "unavailable", reason: "foreground-required" });
  await vi.advanceTimersByTimeAsync(900_000);
  expect(state.probes).toHaveLength(1);
  // More than a minute has passed since the first probe, so the return to the front starts one at
  // once.
  health.setForeground(true);
  expect(state.probes).toHaveLength(2);
  health.dispose();
  expect(state.listeners.size).toBe(0);
});

const id = "01234567-89ab-8def-8123-456789abcdef";
const listed = "expo-notifications://foreign_notifications";

// An id is read only from the listed form with the relay's tag, a lower-case UUID and id=0. The
// other rows each break one of these.
it.each([
  [`${listed}?tag=velmar-relay%3A${id}&id=0`, id],
  [`${listed}?tag=velmar-relay%3A${id}&id=1`, undefined],
  [`${listed}?tag=velmar-relay%3A${id.toUpperCase()}&id=0`, undefined],
  [`${listed}?tag=other%3A${id}&id=0`, undefined],
  [`velmar-relay:${id}`, undefined],
])("the notification %s is of the event %s", (identifier, eventId) => {
  expect(androidPresentedFcmEventId(identifier)).toBe(eventId);
});
