import { nativeModule } from "../../../platform/nativeModule";

/**
 * The app's own native side: it keeps the app running in the background, and knows what the system allows. Every
 * call of its service names the owner that it is about.
 */
export interface VelmarBackgroundOnline {
  /** True when the service now runs for this owner, with these texts in its notification. */
  readonly start: (owner: string, title: string, body: string) => Promise<unknown>;
  readonly stop: (owner: string) => Promise<unknown>;
  readonly isRunning: (owner: string) => Promise<unknown>;
  /** True when the service still runs, with this text. */
  readonly update: (owner: string, body: string) => Promise<unknown>;
  /** From then on `NETWORK_EVENT` tells whether the network is usable. */
  readonly watchNetwork: (owner: string) => Promise<unknown>;
  readonly unwatchNetwork: (owner: string) => Promise<unknown>;
  /** Answers at once: 1 when the system lets the app show notifications, 0 when it does not. */
  readonly getNotificationDeliveryPermission: () => unknown;
  readonly getPowerState: () => Promise<unknown>;
  readonly openBatterySettings: () => Promise<unknown>;
}

/** Carries `{ owner, available }`. */
export const NETWORK_EVENT = "VelmarBackgroundNetwork";
/** The phone was woken, or may soon sleep: now is the time to look at the connection. */
export const ALARM_EVENT = "VelmarBackgroundAlarm";

/** Builds may lack it, or have an older one with fewer calls. */
export const backgroundOnlineModule: Partial<VelmarBackgroundOnline> | undefined =
  nativeModule<VelmarBackgroundOnline>("VelmarBackgroundOnline");
