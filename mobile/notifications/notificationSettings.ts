/*
 * Turns the environment of a build into checked settings, or throws with the name of what is
 * lacking. The mode is settled first and then the relay; a background build is done at that point.
 * A remote build goes on to its provider, which is either jpush with its key and channel or native
 * with a Google services file.
 */
import { RelayConfigurationSchema } from "../../core/api/relayRecords";
import type { NotificationSettings } from "../shell/device/buildSettings";
import { validateAndroidNotificationMode } from "./notificationMode";
import { isJPushAppKey, isJPushChannel } from "./push/jpushProvider";

/**
 * Reads the settings of a build. Without any the app holds its own connection. ANDROID_NOTIFICATION_MODE=remote
 * needs a relay, and what its push service asks for. A build that could never be told of messages is refused.
 */
export function notificationSettings(
  given: Readonly<Record<string, string | undefined>>,
): NotificationSettings {
  // The mode is replaced before validation because the validator takes a missing one for remote,
  // while a build without settings has to come out as background.
  const { ANDROID_NOTIFICATION_MODE, ...others } = given;
  const mode = validateAndroidNotificationMode({
    ...others,
    ANDROID_NOTIFICATION_MODE: ANDROID_NOTIFICATION_MODE || "background",
  });
  // Read before the mode is looked at, so an incomplete relay is refused in a background build
  // too. A complete one is allowed there and handed on.
  const relay = relaySettings(given);
  if (mode === "background") return { mode, relay };
  if (!relay) throw new Error("ANDROID_NOTIFICATION_MODE=remote needs NOTIFICATION_RELAY_ORIGIN.");
  const provider = given["NOTIFICATION_RELAY_PROVIDER"] || "native";
  if (provider === "jpush") return { mode, relay, provider, jpush: jpushSettings(given) };
  if (provider !== "native") {
    throw new Error('NOTIFICATION_RELAY_PROVIDER is neither "native" nor "jpush".');
  }
  if (!given["NOTIFICATION_RELAY_ANDROID_GOOGLE_SERVICES_FILE"]) {
    throw new Error(
      "ANDROID_NOTIFICATION_MODE=remote needs NOTIFICATION_RELAY_ANDROID_GOOGLE_SERVICES_FILE: the path of the google-services.json that Google's console gives for the app.",
    );
  }
  return { mode, relay, provider };
}

/**
 * The origin decides whether there is a relay at all: without it the app id and the environment
 * are ignored.
 */
function relaySettings(given: Readonly<Record<string, string | undefined>>) {
  const relayOrigin = given["NOTIFICATION_RELAY_ORIGIN"];
  if (!relayOrigin) return undefined;
  const relay = RelayConfigurationSchema.safeParse({
    relayOrigin,
    appId: given["NOTIFICATION_RELAY_APP_ID"],
    environment: given["NOTIFICATION_RELAY_ENVIRONMENT"],
  });
  if (relay.success) return relay.data;
  throw new Error(
    'A relay needs NOTIFICATION_RELAY_ORIGIN (such as https://relay.example, without a path), NOTIFICATION_RELAY_APP_ID (such as chat.pelio.app) and NOTIFICATION_RELAY_ENVIRONMENT ("development" or "production").',
  );
}

function jpushSettings(given: Readonly<Record<string, string | undefined>>) {
  const appKey = given["NOTIFICATION_RELAY_JPUSH_APP_KEY"] ?? "";
  const channel = given["NOTIFICATION_RELAY_JPUSH_CHANNEL"] ?? "";
  // Both values must pass, and the one message names both, whichever has failed.
  if (isJPushAppKey(appKey) && isJPushChannel(channel)) return { appKey, channel };
  throw new Error(
    "NOTIFICATION_RELAY_PROVIDER=jpush needs NOTIFICATION_RELAY_JPUSH_APP_KEY (24 hexadecimal digits) and NOTIFICATION_RELAY_JPUSH_CHANNEL (letters, digits, _ and -).",
  );
}
