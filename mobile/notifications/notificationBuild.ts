import { deviceFacts } from "../../platform/deviceFacts";
import { buildSettings } from "../shell/device/buildSettings";
import { appliesToNotificationGuide, usesBackgroundOnlyNotifications } from "./notificationMode";

const { androidNotificationMode, notificationRelayProvider } = buildSettings;

// The app calls itself an Android app in a browser too.

/** Messages reach a locked phone over the app's own connection alone. */
export const backgroundOnlyNotifications = usesBackgroundOnlyNotifications(
  "android",
  androidNotificationMode,
);

/** Pages and rows about what the phone does to apps in the background: a browser has nothing of the kind. */
export const explainsBackgroundDelivery =
  backgroundOnlyNotifications && deviceFacts.phone !== undefined;

export const overseasAndroidNotifications = appliesToNotificationGuide(
  "android",
  androidNotificationMode,
  notificationRelayProvider,
);
