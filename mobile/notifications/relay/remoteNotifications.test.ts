/*
 * Checks the bridge with chosen answers from the authorization, and the source with spies in place
 * of a bridge. Deadlines and the lifetime of taps run on fake time, so a test moves the clock
 * itself, and advancing by 0 merely lets pending promises go on. Ids are drawn anew for each
 * envelope, which keeps taps of different tests and steps apart.
 */
import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { RelayEnvelope } from "../../../core/api/relayRecords";
import { DEFAULT_TAP } from "../../../platform/notificationsDoor";
import { NativeNotificationTaskBudget } from "../messages/NativeNotificationTaskBudget";
import { scope } from "../notificationFixtures";
import type { NativeRemoteNotificationEvent } from "../push/remotePushProvider";
import {
  completeNativeRemoteNotificationInitialization,
  createNativeRemoteNotificationBridge,
} from "./remoteNotificationBridge";
import { bindNativeRemoteNotificationSource } from "./remoteNotificationSource";

// Date is faked along with the timers, so the expiry of a tap moves with the advanced time.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const { scopeKey } = scope;
/**
 * Has the form that the bridge hands to its receiver, kind and version included, so the same
 * object serves as answer and as expected result.
 */
const message = {
  schemaVersion: 1,
  kind: "velmar-message",
  scopeKey,
  generation: 1,
  conversationId: "chat",
  clientMsgId: "message",
};
const requests = {
  schemaVersion: 1,
  kind: "velmar-application",
  scopeKey,
  generation: 1,
  target: { kind: "friend-requests" },
};

const envelope = (): RelayEnvelope => ({
  schemaVersion: 1,
  kind: "velmar-relay",
  bindingId: randomUUID(),
  revision: 1,
  eventId: randomUUID(),
});
const pushed = (data: unknown = envelope()) => ({
  request: { identifier: "1", trigger: { type: "push" }, content: { data } },
});
const tapOn = (notification: unknown) => ({ actionIdentifier: DEFAULT_TAP, notification });

/**
 * Array push returns the new length, so each open records its target and reports true in one
 * expression. The bridge gets a budget of its own, as lookups left hanging in one test would
 * otherwise take places from the next.
 */
function bridgeThat(authorize: (envelope: unknown) => Promise<unknown>) {
  const opened: unknown[] = [];
  const allowed = { allowed: true, sound: true };
  const bridge = createNativeRemoteNotificationBridge(
    {
      authorization: { scopeKey, generation: 1, authorize },
      receiver: { present: () => allowed, open: (target) => opened.push(target) > 0 },
      application: { present: () => allowed, open: (target) => opened.push(target) > 0 },
      isCurrent: () => true,
    },
    new NativeNotificationTaskBudget(),
  );
  return { bridge, opened };
}

describe("a tap on a pushed notification", () => {
  // A row holds the title, the notification, the answer of the authorization and the targets that
  // should be opened. Where revision is 0 or a field is added, the answer would be good, so it is
  // the envelope check that has to stop the tap.
  it.each<[string, unknown, unknown, unknown[]]>([
    ["leads to its message", pushed(), message, [message]],
    ["leads to the requests", pushed(), requests, [requests.target]],
    ["of another account leads nowhere", pushed(), { ...message, scopeKey: "x" }, []],
    ["of an earlier sign-in leads nowhere", pushed(), { ...requests, generation: 2 }, []],
    ["that is not the relay's leads nowhere", pushed({ ...envelope(), revision: 0 }), message, []],
    ["with more than the relay sends leads nowhere", pushed({ ...envelope(), a: 1 }), message, []],
    ["that nothing is known of leads nowhere", pushed(), undefined, []],
  ])("%s", async (_, notification, answer, expected) => {
    const { bridge, opened } = bridgeThat(async () => answer);
    // An empty list of targets also means that open must give false.
    expect(await bridge.open(tapOn(notification))).toBe(expected.length > 0);
    expect(opened).toEqual(expected);
  });

  it("is not followed after the sign-out that came before the answer", async () => {
    let answer = (_: unknown) => {};
    const { bridge, opened } = bridgeThat(
      () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    );
    const open = bridge.open(tapOn(pushed()));
    // The bridge asks one promise step after open is called. Without this pause answer would still
    // be the empty function, and the lookup would never be answered.
    await vi.advanceTimersByTimeAsync(0);
    bridge.remove();
    answer(message);
    expect(await open).toBe(false);
    expect(opened).toEqual([]);
  });
});

it("three notifications are looked up at a time, also past their deadlines", async () => {
  const answers: ((answer: unknown) => void)[] = [];
  const { bridge } = bridgeThat(() => new Promise((resolve) => void answers.push(resolve)));
  // These three hang and take up the whole budget, so the fourth is denied without the clock
  // having moved.
  const first = [1, 2, 3].map(() => bridge.present(pushed()));
  const denied = { allowed: false, sound: false };
  expect(await bridge.present(pushed())).toEqual(denied);
  // Exactly the time allowed for showing: the three callers are denied, yet their lookups go on.
  await vi.advanceTimersByTimeAsync(2000);
  expect(await Promise.all(first)).toEqual([denied, denied, denied]);
  // Still denied, because a place is freed by the end of a lookup and not by its deadline. Hence
  // authorize has been called three times, not five.
  expect(await bridge.present(pushed())).toEqual(denied);
  expect(answers).toHaveLength(3);
  // The late answers change nothing for their callers but give the places back.
  for (const answer of answers) answer(message);
  await vi.advanceTimersByTimeAsync(0);
  const next = bridge.present(pushed());
  await vi.advanceTimersByTimeAsync(0);
  // Index 3 is the fourth lookup to reach authorize, the first one after places were free again.
  answers[3]?.(message);
  expect(await next).toEqual({ allowed: true, sound: true });
});

describe("a source of its own", () => {
  function source() {
    const listeners = new Set<(event: NativeRemoteNotificationEvent) => void>();
    const device = { canRemove: true, ready: Promise.resolve() };
    return {
      device,
      listeners,
      tap: (data: RelayEnvelope) => {
        const notification = pushed(data) as NativeRemoteNotificationEvent["notification"];
        for (const listener of listeners) listener({ type: "opened", notification });
      },
      subscribeRemoteNotifications: (listener: (event: NativeRemoteNotificationEvent) => void) => {
        listeners.add(listener);
        const remove = () => {
          // Throws before the listener is deleted, so a failed removal leaves it listening.
          if (!device.canRemove) throw new Error("Still listening");
          listeners.delete(listener);
        };
        return { ready: device.ready, remove };
      },
    };
  }
  const follower = (answer: boolean) => ({
    present: vi.fn(async () => ({ allowed: true, sound: true })),
    open: vi.fn(async () => answer),
  });
  const settle = () => vi.advanceTimersByTimeAsync(0);

  it("keeps a tap for the binding that can follow it, and follows it once", async () => {
    const from = source();
    const bridges = [follower(false), follower(true), follower(true)];
    for (const [index, bridge] of bridges.entries()) {
      const unbind = bindNativeRemoteNotificationSource(from, bridge, () => true, vi.fn());
      // The first bridge turns the tap down, the second gets it on binding and accepts it, and the
      // third finds it accepted: 1, 1 and 0 calls.
      if (index === 0) from.tap(envelope());
      await unbind.ready;
      await settle();
      unbind();
    }
    expect(bridges.map(({ open }) => open.mock.calls.length)).toEqual([1, 1, 0]);
  });

  it("forgets a tap after a minute", async () => {
    const from = source();
    // Never current, so the tap is recorded but not tried, and it stays available for a later
    // binding.
    const unbind = bindNativeRemoteNotificationSource(from, follower(true), () => false, vi.fn());
    from.tap(envelope());
    unbind();
    // A tap counts as expired from the very millisecond its time is reached, so a full minute is
    // enough.
    await vi.advanceTimersByTimeAsync(60_000);
    const late = follower(true);
    bindNativeRemoteNotificationSource(from, late, () => true, vi.fn());
    await settle();
    expect(late.open).not.toHaveBeenCalled();
  });

  it("has one binding, and none beside a listener that could not be removed", async () => {
    const from = source();
    const issue = vi.fn();
    const bind = () => bindNativeRemoteNotificationSource(from, follower(true), () => true, issue);
    const first = bind();
    // The first report: the lease is still held by the first binding.
    await expect(bind().ready).rejects.toThrow("原生通知订阅尚未确认。");
    from.device.canRemove = false;
    // The second report comes from this removal, which fails, and the third from the next bind,
    // which tries the removal again in vain.
    first();
    await expect(bind().ready).rejects.toThrow("原生通知订阅尚未确认。");
    expect(issue).toHaveBeenCalledTimes(3);
    from.device.canRemove = true;
    await bind().ready;
    // The bind that succeeded removed the old listener before it added its own; two would mean
    // that events arrive twice.
    expect(from.listeners.size).toBe(1);
  });
});

// In the second row ready never settles, so only the deadline can end the wait and the report is
// false. In the first, the report is a call without an argument, recorded as undefined.
it.each([
  ["the source has started", Promise.resolve(), [undefined]],
  ["the source did not start", new Promise<void>(() => {}), [false]],
])("the starting tap is reported as handled or failed: %s", async (_, ready, expected) => {
  const reports: unknown[] = [];
  const authorization = {
    scopeKey,
    generation: 1,
    authorize: async () => undefined,
    initialResponseHandled: (confirmed?: boolean) => void reports.push(confirmed),
  };
  const { bridge } = bridgeThat(async () => undefined);
  void completeNativeRemoteNotificationInitialization(
    ready,
    bridge,
    authorization,
    () => true,
    () => undefined,
  );
  // Reaches the limit for the starting tap exactly. Both rows must show one report, so this also
  // proves that success is not followed by a failure when the time is up.
  await vi.advanceTimersByTimeAsync(3000);
  expect(reports).toEqual(expected);
});
