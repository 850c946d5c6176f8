/*
 * Wraps a JPush client in the narrower bridge that the provider works with. Most calls pass
 * straight through to the client. The bridge adds a test for the calls it cannot do without, the
 * channel preparation it was given, and a promise built on `isPushStopped`, which it does not
 * offer by itself.
 */
import { CoreError } from "../../../core/kernel/CoreError";

/** The calls of the JPush client that the app makes. A build with that service installs it. */
export interface JPushClient {
  readonly init: (configuration: JPushStart) => void;
  readonly setLoggerEnable: (enabled: boolean) => void;
  readonly getRegistrationID: (callback: (answer: unknown) => void) => void;
  readonly isPushStopped: (callback: (answer: unknown) => void) => void;
  readonly addConnectEventListener: (listener: JPushListener) => void;
  readonly addNotificationListener: (listener: JPushListener) => void;
  readonly removeListener: (listener: JPushListener) => void;
}

export interface JPushStart {
  readonly appKey: string;
  readonly channel: string;
  readonly production: boolean;
}

export type JPushListener = (event: unknown) => void;

export interface JPushNativeBridge
  extends Pick<
    JPushClient,
    | "init"
    | "setLoggerEnable"
    | "getRegistrationID"
    | "addConnectEventListener"
    | "addNotificationListener"
    | "removeListener"
  > {
  readonly platform: "android";
  readonly available: () => boolean;
  readonly prepareChannels: () => Promise<void>;
  /** The client tells what arrived before it was listened to when it is asked anything. */
  readonly flushInitialNotifications: () => Promise<void>;
}

export function createJPushBridge(
  client: JPushClient,
  prepareChannels: () => Promise<void>,
): JPushNativeBridge {
  const needed = ["init", "getRegistrationID", "isPushStopped"] as const;
  return {
    platform: "android",
    // The client is looked at when this is called, not when the bridge is made. A client without
    // `isPushStopped`, for example, gives false, and creating the provider then fails.
    available: () => needed.every((name) => typeof client[name] === "function"),
    prepareChannels,
    // Each call goes through `client` as a method, so the client keeps its own `this`.
    init: (configuration) => client.init(configuration),
    setLoggerEnable: (enabled) => client.setLoggerEnable(enabled),
    getRegistrationID: (callback) => client.getRegistrationID(callback),
    addConnectEventListener: (listener) => client.addConnectEventListener(listener),
    addNotificationListener: (listener) => client.addNotificationListener(listener),
    removeListener: (listener) => client.removeListener(listener),
    flushInitialNotifications: () =>
      new Promise((resolve, reject) => {
        // Only the type of the answer counts: true and false both resolve, because either shows
        // that the client replied. Anything else rejects, and with it the start of the service
        // that awaits this.
        client.isPushStopped((answer) => {
          if (typeof answer === "boolean") resolve();
          else reject(new CoreError("INVALID_RESPONSE", "原生通知初始化未确认。"));
        });
      }),
  };
}
