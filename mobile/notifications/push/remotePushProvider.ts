import {
  type PushDeviceIdentity,
  PushDeviceRegistrationSchema,
} from "../../../core/api/pushRecords";
import type { RelayEnvelope } from "../../../core/api/relayRecords";
import { isRecord } from "../messages/notificationTarget";

/** The push service of a build, behind the same few calls whichever it is. */
export type NativeRemotePushProvider = AbsentPushProvider | ConfiguredPushProvider;

/** A build without a push service, or a device that has none. */
export interface AbsentPushProvider {
  readonly availability: "unconfigured" | "unsupported";
}

export type PushPlatform = "android" | "ios";

export interface RemovableSubscription {
  /** May throw: whether the device's listener is gone is then unknown. */
  readonly remove: () => void;
}

export interface ConfiguredPushProvider
  extends Readonly<Pick<PushDeviceIdentity, "appId" | "environment" | "provider">> {
  readonly availability: "configured";
  readonly platform: PushPlatform;
  /** What it gives still goes through `parseNativeRemotePushToken`. */
  readonly readToken: (signal: AbortSignal) => Promise<unknown>;
  /** Tells of every change of the token. May throw. */
  readonly subscribe: (
    onToken: (raw: unknown) => void,
    onInvalid: () => void,
  ) => RemovableSubscription;
  /** Every notification that arrives while the app runs; only where deliveries can be tested. */
  readonly subscribeHealthProbe?: (
    listener: (notification: unknown) => void,
  ) => RemovableSubscription;
  /** Only of services that show a relay's notifications by themselves. */
  readonly subscribeRemoteNotifications?: RemoteNotificationSource["subscribeRemoteNotifications"];
}

export interface RemoteNotificationSource {
  readonly subscribeRemoteNotifications: (
    listener: (event: NativeRemoteNotificationEvent) => void,
  ) => RemovableSubscription & {
    /** Settles when the service has started. */
    readonly ready: Promise<void>;
  };
}

export interface NativeRemoteNotificationEvent {
  /** It has arrived, or the person has tapped it. */
  readonly type: "received" | "opened";
  /** The push service shows it already. */
  readonly nativeDisplayed?: true;
  readonly notification: {
    readonly request: {
      readonly identifier: string;
      readonly trigger: { readonly type: "push" };
      readonly content: { readonly data: RelayEnvelope };
    };
  };
}

const TOKEN_KINDS = {
  fcm: "fcm-registration-token",
  apns: "apns-device-token",
  jpush: "jpush-registration-id",
} as const;

export interface NativeRemotePushToken {
  readonly provider: PushDeviceIdentity["provider"];
  readonly kind: (typeof TOKEN_KINDS)[PushDeviceIdentity["provider"]];
  readonly token: string;
}

export function unconfiguredNativeRemotePushProvider(platform: string): AbsentPushProvider {
  const isPhone = platform === "android" || platform === "ios";
  return { availability: isPhone ? "unconfigured" : "unsupported" };
}

/** The token of this very provider, or nothing. */
export function parseNativeRemotePushToken(
  raw: unknown,
  { provider, platform }: Pick<ConfiguredPushProvider, "provider" | "platform">,
): NativeRemotePushToken | undefined {
  if (!isRecord(raw) || Object.keys(raw).length !== 3) return undefined;
  const kind = TOKEN_KINDS[provider];
  const token = PushDeviceRegistrationSchema.shape.token.safeParse(raw["token"]).data;
  if (raw["provider"] !== provider || raw["kind"] !== kind || token === undefined) return undefined;
  const isWrongDevice = platform !== "ios" || !/^([0-9a-f]{2})+$/i.test(token);
  if (provider === "apns" && isWrongDevice) return undefined;
  return { provider, kind, token };
}
