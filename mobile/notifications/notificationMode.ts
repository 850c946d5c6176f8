/** How an Android build gets messages to a phone that is not in use. */
export type AndroidNotificationMode = "remote" | "background";

export function androidNotificationMode(value: string | undefined): AndroidNotificationMode {
  const mode = value || "remote";
  if (mode === "remote" || mode === "background") return mode;
  throw new Error("ANDROID_NOTIFICATION_MODE 无效");
}

/** The app then keeps its own connection alive; no push service takes part. */
export function usesBackgroundOnlyNotifications(
  platform: string,
  mode: string | undefined,
): boolean {
  return platform === "android" && androidNotificationMode(mode) === "background";
}
