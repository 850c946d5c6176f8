import type { RelayConfiguration } from "../../../core/api/relayRecords";
import { buildExtra } from "../../../platform/buildExtra";

/** How the app is told of messages; `app.config.ts` reads it from the surroundings of the build. */
export interface NotificationSettings {
  readonly mode: "remote" | "background";
  /** The push service of builds in the mode "remote": the system's own ("native") or "jpush". */
  readonly provider?: string | undefined;
  readonly relay?: RelayConfiguration | undefined;
  readonly jpush?: { readonly appKey: string; readonly channel: string } | undefined;
}

const notifications = buildExtra["notifications"] as NotificationSettings | undefined;

/** Fixed when the bundle is built. */
export const buildSettings = {
  /** The preview build may speak plain HTTP to a server on this machine or its network. */
  isPreview: process.env.EXPO_PUBLIC_PREVIEW_BUILD === "1",
  /** What the server address field starts with: in a browser, the server that the page came from. */
  initialServerAddress: typeof document === "undefined" ? "" : document.location.origin,
  /** How messages reach a phone that is not in use: over the app's own connection, or a push service ("remote"). */
  androidNotificationMode: notifications?.mode ?? "background",
  notificationRelayProvider: notifications?.provider ?? "native",
  /** Absent in builds without a notification relay. */
  notificationRelay: notifications?.relay,
  /** For builds with the service "jpush". */
  jpush: notifications?.jpush,
  /** Diagnostic builds follow the test messages that begin with it through the client. */
  syncTraceTag: process.env.EXPO_PUBLIC_SYNC_TRACE_TAG,
} as const;
