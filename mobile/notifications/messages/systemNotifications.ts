import { notifications } from "../../../platform/notifications";
import type { NotificationRequest } from "../../../platform/notificationsDoor";
import { openWindows } from "../../../platform/openWindows";
import { clearAccountNotifications, type SystemNotificationPort } from "./clearNotifications";
import { isNativeRemoteNotification } from "./relayAuthorization";

/** One for the whole app: what an earlier account has left is remembered with it. */
export const systemNotifications: SystemNotificationPort = {
  presented: async () =>
    (await notifications.presented()).map((notification) => ({
      ...listed(notification.request),
      remote: isNativeRemoteNotification(notification),
    })),
  scheduled: async () => (await notifications.scheduled()).map(listed),
  dismiss: notifications.dismiss,
  cancel: notifications.cancel,
  isOpenElsewhere: openWindows.isSaidElsewhere,
};

function listed({ identifier, content }: NotificationRequest) {
  return { identifier, data: content.data };
}

/** Takes down everything about an account that this device is signed out of. */
export const clearNotificationsOf = (scopeKey: string): Promise<void> =>
  clearAccountNotifications(
    systemNotifications,
    (account) => account === undefined || account === scopeKey,
  );
