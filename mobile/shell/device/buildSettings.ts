/** Fixed when the bundle is built. */
export const buildSettings = {
  /** The preview build may speak plain HTTP to a server on this machine or its network. */
  isPreview: process.env.EXPO_PUBLIC_PREVIEW_BUILD === "1",
  /** What the server address field starts with: in a browser, the server that the page came from. */
  initialServerAddress: typeof document === "undefined" ? "" : document.location.origin,
  /** How messages reach a phone that is not in use: over the app's own connection, or a push service ("remote"). */
  androidNotificationMode: process.env.EXPO_PUBLIC_ANDROID_NOTIFICATION_MODE || "background",
  /** The push service of builds in the mode "remote". */
  notificationRelayProvider: "native",
  /** Diagnostic builds follow the test messages that begin with it through the client. */
  syncTraceTag: process.env.EXPO_PUBLIC_SYNC_TRACE_TAG,
} as const;
