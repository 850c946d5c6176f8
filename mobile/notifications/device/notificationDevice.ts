/*
 * Binds the channel and permission classes to the real device and hands out their methods as plain
 * functions. This works because those methods are arrow functions, which keep their instance.
 */
import { appState } from "../../../platform/appState";
import { notifications } from "../../../platform/notifications";
import { backgroundOnlineModule } from "./backgroundOnlineModule";
import { MessageChannels } from "./messageChannels";
import { NotificationPermissions } from "./NotificationPermissions";

/** The one instance of each for the whole app: the system asks one question at a time. */

export const {
  ensureNativeMessageChannel,
  prepareNativeMessageChannels,
  readNativeMessageChannelSettings,
} = new MessageChannels(notifications);

export const {
  notificationPermission,
  refreshNotificationPermission,
  requestNotificationPermission,
  notificationDeliveryAllowed,
} = new NotificationPermissions({
  permission: notifications.permission,
  requestPermission: notifications.requestPermission,
  // The channel with a sound is enough for the system to ask.
  ensureChannel: () => ensureNativeMessageChannel(true),
  isInBackground: appState.isInBackground,
  // Undefined without the module or the call, which leads to an ordinary read.
  deliveryPermission: () => backgroundOnlineModule?.getNotificationDeliveryPermission?.(),
});
