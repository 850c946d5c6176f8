/*
 * Turns whatever the operating system hands out as a push token into a checked token for FCM on
 * Android or APNs on iOS. A port wraps the device, and the provider is built on it after its
 * configuration has been compared with that port. Tokens come in two ways, by a read and by a
 * listener, and both pass through the same check; a bad one rejects the read but is reported to
 * the listener's owner as invalid. Subscriptions are wrapped so that removal silences them at
 * once.
 */
import { PushDeviceIdentitySchema } from "../../../core/api/pushRecords";
import { CoreError } from "../../../core/kernel/CoreError";
import { madeOnce } from "../../../lib/madeOnce";
import type { PushTokensDoor } from "../../../platform/pushTokensDoor";
import { isRecord } from "../messages/notificationTarget";
import {
  type ConfiguredPushProvider,
  type NativeRemotePushToken,
  type PushPlatform,
  parseNativeRemotePushToken,
  type RemovableSubscription,
} from "./remotePushProvider";

export interface SystemRemotePushConfiguration {
  readonly platform: PushPlatform;
  readonly appId: string;
  readonly environment: "development" | "production";
}

/** The system's notification service. Its tokens are records {type, data}. */
export interface SystemRemotePushPort {
  readonly platform: PushPlatform;
  readonly getDevicePushToken: () => Promise<unknown>;
  /** Tells nothing in place of a token that could not be used. */
  readonly addPushTokenListener: (listener: (token: unknown) => void) => RemovableSubscription;
  readonly subscribeHealthProbe?: (
    listener: (notification: unknown) => void,
  ) => RemovableSubscription;
}

/** Android shows what is pushed on the app's channels: they are there before anybody gets the token. */
export function createAndroidPushPort(
  tokens: PushTokensDoor,
  prepareChannels: () => Promise<void>,
): SystemRemotePushPort {
  // The read and the listener below share this one preparation.
  const prepare = madeOnce(prepareChannels);
  return {
    platform: "android",
    getDevicePushToken: async () => {
      // When the channels cannot be prepared, the read rejects here and no token is asked for.
      await prepare();
      return tokens.read();
    },
    addPushTokenListener: (listener) =>
      tokens.subscribe((token) => {
        // A listener has nobody to reject to, so a failed preparation is told as undefined, which
        // the provider reports as an invalid token. The token is passed on later than it came; a
        // removal in between is caught by the flag in whileSubscribed.
        prepare().then(
          () => listener(token),
          () => listener(undefined),
        );
      }),
    subscribeHealthProbe: tokens.onReceived,
  };
}

export function createSystemRemotePushProvider(
  { platform, appId, environment }: SystemRemotePushConfiguration,
  port: SystemRemotePushPort,
): ConfiguredPushProvider {
  const { shape } = PushDeviceIdentitySchema;
  const isValid =
    (platform === "android" || platform === "ios") &&
    platform === port.platform &&
    shape.appId.safeParse(appId).success &&
    shape.environment.safeParse(environment).success;
  // A configuration for one platform on the port of the other fails here, before any token is
  // read.
  if (!isValid) throw new RangeError("Invalid native push configuration");

  const provider = platform === "android" ? "fcm" : "apns";
  const kind = platform === "android" ? "fcm-registration-token" : "apns-device-token";
  const toToken = (value: unknown): NativeRemotePushToken | undefined => {
    // Exactly two keys and the matching type are required. On Android {type: "android", data:
    // "abc"} goes on to the parser, while type "ios" or a third key gives undefined.
    if (!isRecord(value) || Object.keys(value).length !== 2 || value["type"] !== platform) {
      return undefined;
    }
    return parseNativeRemotePushToken(
      { provider, kind, token: value["data"] },
      { provider, platform },
    );
  };
  // On iOS a probe subscription is ignored even if the port has one, and the provider then lacks
  // the property altogether.
  const watch = platform === "android" ? port.subscribeHealthProbe : undefined;

  return {
    availability: "configured",
    platform,
    appId,
    environment,
    provider,
    async readToken(signal) {
      assertWanted(signal);
      const value = await port.getDevicePushToken();
      // The port's read takes no signal and cannot be stopped, so a token that comes after an
      // abort is dropped here.
      assertWanted(signal);
      const token = toToken(value);
      if (!token) throw new CoreError("INVALID_RESPONSE", "原生通知令牌格式无效。");
      return token;
    },
    subscribe: (onToken, onInvalid) =>
      whileSubscribed(port.addPushTokenListener, (value) => {
        const token = toToken(value);
        if (token) onToken(token);
        else onInvalid();
      }),
    ...(watch && { subscribeHealthProbe: healthProbes(watch) }),
  };
}

function assertWanted(signal: AbortSignal): void {
  if (signal.aborted) throw new CoreError("REQUEST_CANCELLED", "原生通知令牌读取已取消。");
}

/** Nothing is told after the removal, even when the device's own listener is called once more. */
function whileSubscribed(
  subscribe: (listener: (value: unknown) => void) => RemovableSubscription,
  listener: (value: unknown) => void,
): RemovableSubscription {
  let isAlive = true;
  let isRemoved = false;
  const subscription = subscribe((value) => {
    if (isAlive) listener(value);
  });
  return {
    remove() {
      // Cleared before the device is asked, so the listener stays silent even if the removal
      // throws.
      isAlive = false;
      if (isRemoved) return;
      subscription.remove();
      // A removal that failed is tried again.
      isRemoved = true;
    },
  };
}

/** One probe at a time. A call that failed may have left a listener, so there is none after it. */
function healthProbes(
  watch: NonNullable<SystemRemotePushPort["subscribeHealthProbe"]>,
): NonNullable<SystemRemotePushPort["subscribeHealthProbe"]> {
  let current: RemovableSubscription | undefined;
  let isUncertain = false;
  return (listener) => {
    // Nothing resets this flag, so after one failed subscription every later call on this provider
    // throws.
    if (isUncertain) throw new Error("原生通知探测监听状态未确认。");
    // Outside the try on purpose of state: if this removal throws, the old probe stays current and
    // the next call tries to remove it again.
    current?.remove();
    current = undefined;
    try {
      const probe = whileSubscribed(watch, listener);
      current = probe;
      return {
        remove() {
          probe.remove();
          // The owner of an older probe may remove it late, which must not forget a newer one.
          if (current === probe) current = undefined;
        },
      };
    } catch (failure) {
      isUncertain = true;
      throw failure;
    }
  };
}
