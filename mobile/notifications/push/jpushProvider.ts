/*
 * Turns the JPush bridge into a configured push provider that reads tokens, reports them on
 * connection and passes on relay notifications. The providers are thin: the state lives in one
 * `JPushService` per bridge, found through a WeakMap, so that several providers share one start
 * and one running token read. Every token read and notification subscription first goes through
 * `start`. Raw notifications are checked by `relayEvent` and then told to the listeners, or kept
 * for a short while if there are none.
 */
import { PushDeviceIdentitySchema } from "../../../core/api/pushRecords";
import { RelayEnvelopeSchema } from "../../../core/api/relayRecords";
import { CoreError } from "../../../core/kernel/CoreError";
import { jsonKey } from "../../../lib/jsonKey";
import { isRecord } from "../messages/notificationTarget";
import type { JPushNativeBridge } from "./jpushBridge";
import {
  type ConfiguredPushProvider,
  type NativeRemoteNotificationEvent,
  type NativeRemotePushToken,
  parseNativeRemotePushToken,
} from "./remotePushProvider";

const MAX_KEPT = 16;
const KEPT_MS = 60_000;

export interface JPushBuildConfiguration {
  readonly platform: "android";
  readonly appId: string;
  readonly environment: "development" | "production";
  readonly appKey: string;
  readonly channel: string;
}

export function createJPushNativeRemotePushProvider(
  configuration: JPushBuildConfiguration,
  bridge: JPushNativeBridge,
): ConfiguredPushProvider {
  // Checked before the service is looked up, so a refused configuration never claims the bridge.
  if (!isValid(configuration) || bridge.platform !== "android" || !bridge.available()) {
    throw new RangeError("Invalid Android JPush build configuration");
  }
  const { appId, environment } = configuration;
  const service = serviceOf(bridge, configuration);

  return {
    availability: "configured",
    platform: "android",
    appId,
    environment,
    provider: "jpush",
    async readToken(signal) {
      // The signal is checked on both sides of the read. Aborting does not stop the read itself,
      // which other callers may share; it only makes this caller's promise reject.
      assertWanted(signal);
      const token = await service.readToken();
      assertWanted(signal);
      return token;
    },

    subscribe(onToken, onInvalid) {
      let isAlive = true;
      let isReading = false;
      const read = async () => {
        isReading = true;
        // A failed read becomes undefined, so it ends in `onInvalid` below instead of an unhandled
        // rejection.
        const token = await service.readToken().catch(() => undefined);
        isReading = false;
        if (!isAlive) return;
        if (token) onToken(token);
        else onInvalid();
      };
      const onConnection = (event: unknown) => {
        if (!isAlive) return;
        const isConnected = isRecord(event) ? event["connectEnable"] : undefined;
        // A disconnection, `{ connectEnable: false }`, is valid and tells nothing. A connection
        // starts a read unless this subscription already has one running.
        if (typeof isConnected !== "boolean") onInvalid();
        else if (isConnected && !isReading) void read();
      };
      // Added before the start, so that a connection made while the client is starting is not
      // missed.
      bridge.addConnectEventListener(onConnection);
      // A successful start tells nothing here; tokens come from connection events.
      service.start().catch(() => isAlive && onInvalid());
      return {
        remove() {
          if (!isAlive) return;
          // Set before the listener is removed, so a read still under way ends silently even if
          // the removal throws.
          isAlive = false;
          bridge.removeListener(onConnection);
        },
      };
    },

    subscribeRemoteNotifications: (listener) => service.listen(listener),
  };
}

function isValid({ platform, appId, environment, appKey, channel }: JPushBuildConfiguration) {
  const { shape } = PushDeviceIdentitySchema;
  return (
    platform === "android" &&
    shape.appId.safeParse(appId).success &&
    shape.environment.safeParse(environment).success &&
    isJPushAppKey(appKey) &&
    isJPushChannel(channel)
  );
}

export const isJPushAppKey = (text: string) => /^[0-9a-f]{24}$/i.test(text);
export const isJPushChannel = (text: string) => /^[A-Za-z0-9_-]{1,64}$/.test(text);

function assertWanted(signal: AbortSignal): void {
  if (signal.aborted) throw new CoreError("REQUEST_CANCELLED", "通知登记标识读取已取消。");
}

/** The one client of a process, however many providers stand before it. */
class JPushService {
  readonly key: string;
  readonly #bridge: JPushNativeBridge;
  readonly #configuration: JPushBuildConfiguration;
  /**
   * Each registration is wrapped in an object of its own, so the same function can listen twice
   * and be removed one registration at a time.
   */
  readonly #listeners = new Set<{ tell: (event: NativeRemoteNotificationEvent) => void }>();
  /** What came while nobody listened. */
  #kept: { readonly event: NativeRemoteNotificationEvent; readonly until: number }[] = [];
  #started: Promise<void> | undefined;
  #reading: Promise<NativeRemotePushToken> | undefined;

  constructor(key: string, bridge: JPushNativeBridge, configuration: JPushBuildConfiguration) {
    this.key = key;
    this.#bridge = bridge;
    this.#configuration = configuration;
  }

  /** Happens once: a client that did not start needs a new process. */
  start(): Promise<void> {
    // The promise is kept even when it rejects, so later calls get the same error and `init` is
    // not called again.
    this.#started ??= this.#start().catch(() => {
      throw new CoreError("INVALID_RESPONSE", "通知通道初始化尚未确认，请重新启动应用后重试。");
    });
    return this.#started;
  }

  async #start(): Promise<void> {
    const { appKey, channel, environment } = this.#configuration;
    await this.#bridge.prepareChannels();
    // The listener must stand before `init` and the flush, because the flush makes the client tell
    // what arrived earlier. Without a listener those notifications would be lost.
    this.#bridge.addNotificationListener((event) => this.#receive(event));
    this.#bridge.setLoggerEnable(false);
    this.#bridge.init({ appKey, channel, production: environment === "production" });
    await this.#bridge.flushInitialNotifications();
  }

  readToken(): Promise<NativeRemotePushToken> {
    // Calls made during a read share its promise. It is cleared once settled, so the next call
    // asks the client again.
    this.#reading ??= this.#readToken().finally(() => {
      this.#reading = undefined;
    });
    return this.#reading;
  }

  async #readToken(): Promise<NativeRemotePushToken> {
    await this.start();
    const answer = await new Promise<unknown>((resolve) => {
      try {
        this.#bridge.getRegistrationID(resolve);
      } catch {
        throw new CoreError("INVALID_RESPONSE", "通知登记标识暂时无法读取。");
      }
    });
    // The answer must hold exactly one key. `{ registerID: "x", code: 0 }` leaves the token
    // undefined, and the parser then refuses it.
    const isAnswer = isRecord(answer) && Object.keys(answer).length === 1;
    const token = parseNativeRemotePushToken(
      {
        provider: "jpush",
        kind: "jpush-registration-id",
        token: isAnswer ? answer["registerID"] : undefined,
      },
      { provider: "jpush", platform: "android" },
    );
    if (!token) throw new CoreError("INVALID_RESPONSE", "通知登记标识尚未确认，请稍后重试。");
    return token;
  }

  listen(tell: (event: NativeRemoteNotificationEvent) => void) {
    const listener = { tell };
    this.#listeners.add(listener);
    const kept = this.#kept.filter(({ until }) => until > Date.now());
    // Emptied before the loop, so each kept event goes to the first listener that comes and is not
    // told again to a later one.
    this.#kept = [];
    for (const { event } of kept) tell(event);
    return { ready: this.start(), remove: () => void this.#listeners.delete(listener) };
  }

  #receive(raw: unknown): void {
    const event = relayEvent(raw);
    if (!event) return;
    if (this.#listeners.size > 0) {
      // The loop runs over a copy, so a listener added by another during the loop does not get
      // this event.
      for (const { tell } of [...this.#listeners]) tell(event);
      return;
    }
    const now = Date.now();
    const live = this.#kept.filter(({ until }) => until > now);
    // The newest are at the end, so slicing from the back drops the oldest: with 16 live events
    // kept, a seventeenth pushes out the first.
    this.#kept = [...live, { event, until: now + KEPT_MS }].slice(-MAX_KEPT);
  }
}

const services = new WeakMap<JPushNativeBridge, JPushService>();

function serviceOf(bridge: JPushNativeBridge, configuration: JPushBuildConfiguration) {
  const { platform, appId, environment, appKey, channel } = configuration;
  const key = jsonKey(platform, appId, environment, appKey, channel);
  const service = services.get(bridge) ?? new JPushService(key, bridge, configuration);
  // A service made just now has this very key, so only a bridge already in use with other settings
  // can fail here.
  if (service.key !== key) {
    throw new RangeError("JPush bridge already belongs to another build configuration");
  }
  services.set(bridge, service);
  return service;
}

/** Only what a notification relay has sent; anything else is not for the app. */
function relayEvent(raw: unknown): NativeRemoteNotificationEvent | undefined {
  if (!isRecord(raw)) return undefined;
  const { messageID, notificationEventType: kind, extras } = raw;
  const isNamed =
    typeof messageID === "string" && /^[^\u0000-\u001f\u007f]{1,256}$/.test(messageID);
  const isKnown = kind === "notificationArrived" || kind === "notificationOpened";
  // The message needs an id of 1 to 256 characters without control characters, one of two known
  // kinds, and extras with a single key, which must be `body` for the envelope to parse.
  if (!isNamed || !isKnown || !isRecord(extras) || Object.keys(extras).length !== 1) {
    return undefined;
  }
  const data = parseEnvelope(extras["body"]);
  if (!data) return undefined;
  const request = {
    identifier: `jpush:${messageID}`,
    trigger: { type: "push" },
    content: { data },
  } as const;
  return kind === "notificationOpened"
    ? { type: "opened", notification: { request } }
    : { type: "received", nativeDisplayed: true, notification: { request } };
}

function parseEnvelope(body: unknown) {
  // The length is checked before parsing, so an oversized text costs no JSON work.
  if (typeof body !== "string" || body.length > 2048) return undefined;
  try {
    // A record of the wrong shape gives undefined through `data`; the catch is for text that is
    // not JSON.
    return RelayEnvelopeSchema.safeParse(JSON.parse(body)).data;
  } catch {
    return undefined;
  }
}
