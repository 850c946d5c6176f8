/*
 * Checks the path of the permission from the raw answer of the system to what a screen shows.
 * phoneThat builds NotificationPermissions on a device that logs its calls, so the tests can
 * compare which calls were made and in what order. screen builds a session whose answers the test
 * gives by hand, which lets it place a timeout, a return to the app or a change of account before
 * the answer. The last test reads channel settings through MessageChannels.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { FakeAppState } from "../notificationFixtures";
import { MessageChannels } from "./messageChannels";
import {
  NativeNotificationPermissionSession,
  notificationPermissionFeedbackIssue,
} from "./NativeNotificationPermissionSession";
import { NotificationPermissions } from "./NotificationPermissions";
import {
  type NativeNotificationPermission,
  normalizeNativeNotificationPermission,
  notificationPermissionAction,
} from "./permissionRecord";

const GRANTED = { status: "granted", granted: true, canAskAgain: true } as const;
const OPEN = { status: "undetermined", granted: false, canAskAgain: true } as const;

describe("the system's answer", () => {
  // Status, granted and canAskAgain are weighed together. "granted" with granted false contradicts
  // itself and counts as unavailable, and "undetermined" that can't be asked again counts as
  // blocked.
  it.each([
    [GRANTED, "granted", "settings"],
    [{ ...GRANTED, granted: false }, "unavailable", "check"],
    [OPEN, "not-requested", "request"],
    [{ ...OPEN, canAskAgain: false }, "blocked", "settings"],
    [{ status: "denied", granted: false, canAskAgain: true }, "denied", "request"],
    [{ status: "denied", granted: true, canAskAgain: true }, "blocked", "settings"],
    [{ status: "denied", granted: false, canAskAgain: false }, "blocked", "settings"],
    [{ ...GRANTED, status: "maybe" }, "unavailable", "check"],
    [[], "unavailable", "check"],
  ])("%j means %s, and the person can %s", (answer, status, action) => {
    const permission = normalizeNativeNotificationPermission(answer, "android");
    expect(permission.status).toBe(status);
    expect(notificationPermissionAction(permission)).toBe(action);
  });

  it.each([
    [0, "not-requested"],
    [1, "blocked"],
    [2, "granted"],
    [3, "provisional"],
    [4, "ephemeral"],
    [5, "unavailable"],
  ])("on iOS, %i means %s", (status, meaning) => {
    // The outer fields say granted in every row, so a different result proves that the number
    // inside `ios` decides.
    const answer = { ...GRANTED, ios: { status, allowsSound: false } };
    const permission = normalizeNativeNotificationPermission(answer, "ios");
    expect(permission.status).toBe(meaning);
    if (meaning !== "unavailable") expect(permission.soundEnabled).toBe(false);
  });
});

/** A system that answers in turn, and remembers what it was asked. */
function phoneThat(answer: unknown, native?: () => unknown) {
  const asked: string[] = [];
  const appState = new FakeAppState();
  const permissions = new NotificationPermissions({
    permission: async () => {
      asked.push("read");
      // An Error given as the answer is thrown, which plays a system call that rejects.
      if (answer instanceof Error) throw answer;
      return answer;
    },
    requestPermission: async () => {
      asked.push("prompt");
      // The question is always answered with yes, so a status other than granted shows that nobody
      // was asked.
      return GRANTED;
    },
    ensureChannel: async () => asked.push("channel"),
    isInBackground: appState.isInBackground,
    deliveryPermission: native ?? (() => undefined),
  });
  return { asked, permissions, appState };
}

describe("the permission", () => {
  it("is read once for all who ask at the same time", async () => {
    const { asked, permissions } = phoneThat(GRANTED);
    const { notificationPermission: read } = permissions;
    // Two callers, one read: the second finds the read of the first still running and shares it.
    expect(await Promise.all([read(), read()])).toEqual([
      { status: "granted", canAskAgain: true },
      { status: "granted", canAskAgain: true },
    ]);
    // A finished read isn't kept. This call makes the second entry in the log.
    await read();
    expect(asked).toEqual(["read", "read"]);
  });

  it("is not read for somebody who gave up before", async () => {
    const { asked, permissions } = phoneThat(GRANTED);
    const abort = new AbortController();
    const first = permissions.refreshNotificationPermission();
    const second = permissions.refreshNotificationPermission(abort.signal);
    // The second read is still waiting behind the first. When its turn comes it finds the signal
    // aborted and fails before it asks the device.
    abort.abort();
    await expect(second).rejects.toThrow("Notification permission operation cancelled");
    await first;
    // Proves that the queue goes on after the failed entry. The two logged reads are the first one
    // and this one.
    await permissions.notificationPermission();
    expect(asked).toEqual(["read", "read"]);
  });

  it.each([
    [OPEN, ["read", "channel", "prompt"], "granted"],
    [GRANTED, ["read", "channel"], "granted"],
    [{ ...OPEN, canAskAgain: false }, ["read"], "blocked"],
    [Object.assign(new Error(), { code: "ERR_UNAVAILABLE" }), ["read"], "unavailable"],
  ])("is requested only where that can help", async (answer, calls, status) => {
    const { asked, permissions } = phoneThat(answer);
    expect((await permissions.requestNotificationPermission()).status).toBe(status);
    // The channel comes before the question, since the system asks only for an app that has one. A
    // granted permission still gets its channel but no question, while a blocked or unavailable
    // one ends after the read.
    expect(asked).toEqual(calls);
  });

  it.each([
    [1, true, []],
    [0, false, []],
    [2, true, ["read"]],
  ])(
    "is known at once in the background when the native side says %s",
    async (native, allowed, calls) => {
      const { asked, permissions, appState } = phoneThat(GRANTED, () => native);
      // The quick answer is used only in the background and while no other operation is queued.
      // With 1 or 0 the device isn't read; 2 is neither, so an ordinary read decides.
      appState.turn(false);
      expect(await permissions.notificationDeliveryAllowed()).toBe(allowed);
      expect(asked).toEqual(calls);
    },
  );
});

describe("a screen with the permission", () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  const denied: NativeNotificationPermission = { status: "denied", canAskAgain: true };

  function screen() {
    // One resolver for each call to the port, in order. An operation stays open until the test
    // calls its resolver.
    const answers: ((permission: NativeNotificationPermission) => void)[] = [];
    const ask = () =>
      new Promise<NativeNotificationPermission>((resolve) => {
        answers.push(resolve);
      });
    const session = new NativeNotificationPermissionSession({
      read: ask,
      request: ask,
      // Settings fail at once, without the test having to do anything.
      settings: () => Promise.reject(new Error("no settings")),
    });
    // Both calls are needed: without an enabling sync or without attach the session begins
    // nothing.
    session.sync("ann", true);
    session.attach();
    return { session, answers };
  }

  it("gives up a check after ten seconds, but lets the person think", async () => {
    const { session, answers } = screen();
    void session.refresh();
    // The check is never answered, so only its time limit of 10 seconds can end it.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(session.getSnapshot()).toMatchObject({ issue: "check-failed", busy: undefined });
    const request = session.request();
    // Six times the limit of a check passes, and the question is still open.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(session.getSnapshot()).toMatchObject({ busy: "requesting" });
    // The first resolver belongs to the check that was given up, so the question has the second.
    answers[1]?.(denied);
    expect(await request).toEqual(denied);
    expect(session.getSnapshot()).toMatchObject({ permission: denied, issue: "not-allowed" });
  });

  it("checks again after a question during which the person was away", async () => {
    const { session, answers } = screen();
    void session.request();
    session.returnedToForeground();
    session.returnedToForeground();
    // While the question is open, neither return may begin a check.
    expect(answers).toHaveLength(1);
    answers[0]?.(denied);
    await vi.advanceTimersByTimeAsync(0);
    // The answer ends the question and sets off one check for both returns: two calls to the port
    // in all, not three.
    expect(answers).toHaveLength(2);
  });

  it("shows nothing of another account", async () => {
    const { session, answers } = screen();
    const request = session.request();
    session.sync("ben", true);
    // The answer comes after the change to "ben". The caller gets undefined and the view stays as
    // empty as the change left it.
    answers[0]?.(denied);
    expect(await request).toBeUndefined();
    expect(session.getSnapshot()).toEqual({});
  });

  it("explains a refusal, and settings that do not open", async () => {
    const { session } = screen();
    await session.openSettings();
    expect(session.getSnapshot().issue).toBe("settings-failed");
    // There is no issue in this view, so the explanation has to come from the blocked status
    // alone.
    const blocked = { permission: { status: "blocked", canAskAgain: false } } as const;
    expect(notificationPermissionFeedbackIssue(blocked)).toBe("not-allowed");
  });
});

it.each([
  [undefined, "not-created", "unknown"],
  [{ importance: "none", hasSound: true, lockscreen: "secret" }, "blocked", "hidden"],
  [{ importance: "low", hasSound: true, lockscreen: "private" }, "silent", "private"],
  [{ importance: "default", hasSound: true, lockscreen: undefined }, "sound", "unknown"],
  [{ importance: "high", hasSound: false, lockscreen: "public" }, "important-silent", "public"],
  [{ importance: "max", hasSound: true, lockscreen: "public" }, "important-sound", "public"],
] as const)(
  "a channel that the system describes as %j is %s",
  async (channel, alert, lockscreen) => {
    const channels = new MessageChannels({
      setChannel: async () => undefined,
      // Only the silent id finds the channel, so the test also fails when the reader asks for the
      // wrong one.
      channel: async (id) => (id === "messages-silent" ? channel : undefined),
    });
    expect(await channels.readNativeMessageChannelSettings(false)).toEqual({ alert, lockscreen });
  },
);
