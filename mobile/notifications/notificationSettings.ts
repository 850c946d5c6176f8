import type { NotificationSettings } from "../shell/device/buildSettings";
import { validateAndroidNotificationMode } from "./notificationMode";

/**
 * Reads the settings of a build. Without any the app holds its own connection. ANDROID_NOTIFICATION_MODE=remote
 * needs a relay: its origin, the id and the environment ("development", "production") under which it knows the app.
 */
export function notificationSettings(
  given: Readonly<Record<string, string | undefined>>,
): NotificationSettings {
  const { ANDROID_NOTIFICATION_MODE, ...others } = given;
  const mode = validateAndroidNotificationMode({
    ...others,
    ANDROID_NOTIFICATION_MODE: ANDROID_NOTIFICATION_MODE || "background",
  });
  const relayOrigin = given["NOTIFICATION_RELAY_ORIGIN"];
  const appKey = given["NOTIFICATION_RELAY_JPUSH_APP_KEY"];
  return {
    mode,
    provider: given["NOTIFICATION_RELAY_PROVIDER"] || undefined,
    relay: relayOrigin
      ? {
          relayOrigin,
          appId: given["NOTIFICATION_RELAY_APP_ID"],
          environment: given["NOTIFICATION_RELAY_ENVIRONMENT"],
        }
      : undefined,
    jpush: appKey
      ? { appKey, channel: given["NOTIFICATION_RELAY_JPUSH_CHANNEL"] ?? "" }
      : undefined,
  };
}
