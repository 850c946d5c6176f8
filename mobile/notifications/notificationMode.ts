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

/** Builds with a push service of their own vendor explain the system's settings elsewhere. */
export function appliesToNotificationGuide(
  platform: string,
  mode: string | undefined,
  relayProvider: string | undefined,
): boolean {
  return (
    platform === "android" &&
    !usesBackgroundOnlyNotifications(platform, mode) &&
    relayProvider !== "jpush"
  );
}

/** Refuses build settings that contradict each other, and gives the mode. */
export function validateAndroidNotificationMode(
  settings: Readonly<Record<string, string | undefined>>,
): AndroidNotificationMode {
  const mode = androidNotificationMode(settings["ANDROID_NOTIFICATION_MODE"]);
  const hasPushService =
    (settings["NOTIFICATION_RELAY_PROVIDER"] || "native") !== "native" ||
    !!settings["NOTIFICATION_RELAY_ANDROID_GOOGLE_SERVICES_FILE"] ||
    !!settings["NOTIFICATION_RELAY_FCM_PROJECT_ID"] ||
    Object.entries(settings).some(
      ([name, value]) => name.startsWith("NOTIFICATION_RELAY_JPUSH_OEM_") && !!value,
    );
  if (mode === "background" && hasPushService) {
    throw new Error("国内后台在线构建不能同时启用Android远程推送配置");
  }
  return mode;
}
