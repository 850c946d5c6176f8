/*
 * Tests the system push provider and the JPush provider against hand-made devices. `systemService`
 * and `jpush` each build a fresh provider over stubs and return a handle through which a test
 * plays the native side: it sends tokens, connections and notifications and counts calls. The
 * JPush tests run on fake timers, since keeping notifications depends on the clock.
 */
import { randomUUID } from "node:crypto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { JPushListener, JPushNativeBridge } from "./jpushBridge";
import { createJPushNativeRemotePushProvider } from "./jpushProvider";
import type { NativeRemoteNotificationEvent } from "./remotePushProvider";
import { createAndroidPushPort, createSystemRemotePushProvider } from "./systemPushProvider";

const build = {
  platform: "android",
  appId: "chat.pelio.app",
  environment: "production",
} as const;
/**
 * Never aborted, so the reads in these tests are not cancelled.
 */
const signal = new AbortController().signal;
const fcmToken = (token: string) => ({ provider: "fcm", kind: "fcm-registration-token", token });

function systemService() {
  const device = {
    token: { type: "android", data: "token-one" } as unknown,
    tell: (_: unknown) => {},
    received: new Set<unknown>(),
    channelFailures: 0,
  };
  const port = createAndroidPushPort(
    {
      read: async () => device.token,
      subscribe: (listener) => {
        // Holds only the last listener; a test calls `device.tell` to act as the system reporting
        // a token.
        device.tell = listener;
        return { remove: () => undefined };
      },
      onReceived: (listener) => {
        device.received.add(listener);
        return { remove: () => void device.received.delete(listener) };
      },
    },
    async () => {
      // Counts down on each call. With 1 set, the first call reaches 0 and throws, and the second
      // reaches -1 and passes. The default of 0 never throws.
      device.channelFailures -= 1;
      if (device.channelFailures >= 0) throw new Error("No channels");
    },
  );
  return { device, provider: createSystemRemotePushProvider(build, port) };
}

describe("the system's push service", () => {
  it.each([
    ["a token", { type: "android", data: "token-one" }, true],
    ["the token of another system", { type: "ios", data: "token-one" }, false],
    ["a token with something more", { type: "android", data: "token-one", more: 1 }, false],
    ["a token that is too short", { type: "android", data: "token-1" }, false],
  ])("gives %s", async (_, token, isToken) => {
    const { device, provider } = systemService();
    device.token = token;
    const read = provider.readToken(signal);
    if (isToken) expect(await read).toEqual(fcmToken("token-one"));
    else await expect(read).rejects.toThrow("原生通知令牌格式无效。");
  });

  it("tells of tokens once there are channels to show notifications on, until it is left", async () => {
    const { device, provider } = systemService();
    device.channelFailures = 1;
    const told: unknown[] = [];
    const subscription = provider.subscribe(
      (token) => told.push(token),
      () => told.push("invalid"),
    );
    device.tell(device.token);
    await vi.waitFor(() => expect(told).toEqual(["invalid"]));
    // The same token is told again; the stub's single failure is used up by now, so it is expected
    // to come through.
    device.tell(device.token);
    await vi.waitFor(() => expect(told).toEqual(["invalid", fcmToken("token-one")]));
    subscription.remove();
    device.tell(device.token);
    // A turn of the event loop lets pending promise steps finish, so a token told after the
    // removal would show up in the count.
    await new Promise((resolve) => setTimeout(resolve));
    expect(told).toHaveLength(2);
  });

  it("watches arrivals for one probe at a time", () => {
    const { device, provider } = systemService();
    provider.subscribeHealthProbe?.(() => undefined);
    const second = provider.subscribeHealthProbe?.(() => undefined);
    // Two subscriptions leave one listener on the device, so the second has taken the place of the
    // first.
    expect(device.received.size).toBe(1);
    second?.remove();
    expect(device.received.size).toBe(0);
  });
});

describe("JPush", () => {
  beforeEach(() => {
    // Vitest's fake timers also replace `Date`, so advancing them moves the clock by which kept
    // notifications expire.
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  const configuration = { ...build, appKey: "0123456789abcdef01234567", channel: "store" };
  const envelope = () => ({
    schemaVersion: 1,
    kind: "velmar-relay",
    bindingId: randomUUID(),
    revision: 1,
    eventId: randomUUID(),
  });

  // Every call makes a new bridge and so a new service, because services are held per bridge. A
  // test passes its own `flush` to make the start fail.
  function jpush(flush: () => Promise<void> = async () => undefined) {
    const client = { notify: (_: unknown) => {}, connect: (_: unknown) => {}, starts: 0, reads: 0 };
    const bridge: JPushNativeBridge = {
      platform: "android",
      available: () => true,
      prepareChannels: async () => undefined,
      init: () => {
        client.starts += 1;
      },
      setLoggerEnable: () => undefined,
      flushInitialNotifications: flush,
      getRegistrationID: (callback) => {
        client.reads += 1;
        // Answers at once and with one key only, which is the form the provider accepts.
        callback({ registerID: "registration" });
      },
      addConnectEventListener: (listener: JPushListener) => {
        client.connect = listener;
      },
      addNotificationListener: (listener: JPushListener) => {
        client.notify = listener;
      },
      removeListener: () => undefined,
    };
    const provider = createJPushNativeRemotePushProvider(configuration, bridge);
    return { client, bridge, provider };
  }

  const notice = (change: object = {}) => ({
    messageID: "1",
    notificationEventType: "notificationOpened",
    extras: { body: JSON.stringify(envelope()) },
    ...change,
  });

  it("starts once, and keeps for a minute the newest notifications that nobody listened to", async () => {
    const { client, provider } = jpush();
    // Reading the token starts the service, which puts its listener into `client.notify`. Before
    // that, `notify` does nothing.
    await provider.readToken(signal);
    client.notify(notice({ messageID: "old" }));
    // An event is kept while its end lies after the present. After exactly 60,000 ms the two are
    // equal, so "old" is gone.
    await vi.advanceTimersByTimeAsync(60_000);
    // Seventeen arrive and sixteen are kept, so "1" falls out and "2" to "17" remain, which is why
    // the expected index starts at 2.
    for (let i = 1; i <= 17; i += 1) client.notify(notice({ messageID: `${i}` }));
    const events: NativeRemoteNotificationEvent[] = [];
    const listener = (event: NativeRemoteNotificationEvent) => void events.push(event);
    await provider.subscribeRemoteNotifications?.(listener).ready;
    expect(events.map(({ notification }) => notification.request.identifier)).toEqual(
      Array.from({ length: 16 }, (_, index) => `jpush:${index + 2}`),
    );
    // With a listener present the event is told directly, within this call, so no waiting is
    // needed before the next check.
    client.notify(notice({ notificationEventType: "notificationArrived" }));
    expect(events.at(-1)).toMatchObject({ type: "received", nativeDisplayed: true });
    // The token read and the subscription both asked for a start, yet `init` ran once.
    expect(client.starts).toBe(1);
  });

  // Each row spoils one thing in an otherwise good notice: a control character in the id, a second
  // key in the extras, a body that is JSON but no envelope, and a body that is not a string.
  it.each([
    ["names no message", { messageID: "a\nb" }],
    ["has more than the relay sends", { extras: { body: JSON.stringify(envelope()), more: 1 } }],
    ["comes from somebody else", { extras: { body: "{}" } }],
    ["is no text", { extras: { body: 1 } }],
  ])("drops what %s", async (_, change) => {
    const { client, provider } = jpush();
    const listener = vi.fn();
    await provider.subscribeRemoteNotifications?.(listener).ready;
    client.notify(notice(change));
    expect(listener).not.toHaveBeenCalled();
  });

  it("tells its token at each connection, and says so when it could not start", async () => {
    const { client, provider } = jpush();
    const tokens: unknown[] = [];
    provider.subscribe(
      (token) => tokens.push(token),
      () => tokens.push("invalid"),
    );
    client.connect({ connectEnable: false });
    // The first connection begins a read and the second falls into it, so one token is told and
    // the client is asked once. The disconnection before them tells nothing.
    client.connect({ connectEnable: true });
    client.connect({ connectEnable: true });
    // Advancing by zero moves no time but lets the waiting promise steps run.
    await vi.advanceTimersByTimeAsync(0);
    expect(tokens).toEqual([
      { provider: "jpush", kind: "jpush-registration-id", token: "registration" },
    ]);
    expect(client.reads).toBe(1);

    const broken = jpush(() => Promise.reject(new Error("No answer"))).provider;
    // The flush fails with "No answer", but the caller sees the service's own error, which
    // replaces it.
    await expect(broken.readToken(signal)).rejects.toThrow(
      "通知通道初始化尚未确认，请重新启动应用后重试。",
    );
  });

  it("serves one configuration", () => {
    const { bridge } = jpush();
    // The same configuration over the same bridge is accepted a second time; only the changed
    // channel below is refused.
    createJPushNativeRemotePushProvider(configuration, bridge);
    expect(() =>
      createJPushNativeRemotePushProvider({ ...configuration, channel: "other" }, bridge),
    ).toThrow("JPush bridge already belongs to another build configuration");
  });
});
