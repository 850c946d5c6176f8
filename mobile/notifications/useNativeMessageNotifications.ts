import { useEffect, useState } from "react";
import { appState } from "../../platform/appState";
import { deviceFacts } from "../../platform/deviceFacts";
import { nativeModule } from "../../platform/nativeModule";
import { notifications } from "../../platform/notifications";
import type { NotificationRequest } from "../../platform/notificationsDoor";
import {
  ensureNativeMessageChannel,
  notificationDeliveryAllowed,
} from "./device/notificationDevice";
import { MessageNotifications } from "./MessageNotifications";
import type {
  MessageNotificationsDevice,
  MessageNotificationsInput,
} from "./MessageNotificationsInput";
import {
  createNotificationWork,
  type NotificationWorkScheduler,
} from "./messages/notificationWork";
import { isNativeRemoteNotification } from "./messages/relayAuthorization";

const device: MessageNotificationsDevice = {
  notifications,
  system: {
    presented: async () =>
      (await notifications.presented()).map((notification) => ({
        ...listed(notification.request),
        remote: isNativeRemoteNotification(notification),
      })),
    scheduled: async () => (await notifications.scheduled()).map(listed),
    dismiss: notifications.dismiss,
    cancel: notifications.cancel,
  },
  appState,
  now: Date.now,
  locales: deviceFacts.locales.getSnapshot,
  permission: notificationDeliveryAllowed,
  ensureChannel: ensureNativeMessageChannel,
  beginWork: createNotificationWork(appState, () =>
    nativeModule<NotificationWorkScheduler>("ExpoNotificationScheduler"),
  ),
};

function listed({ identifier, content }: NotificationRequest) {
  return { identifier, data: content.data };
}

/** Shows, opens and clears the notifications of the signed-in account. */
export function useNativeMessageNotifications(input: MessageNotificationsInput): void {
  const [messages] = useState(() => new MessageNotifications(device));
  useEffect(() => {
    messages.update(input);
  });
  useEffect(() => () => messages.stop(), [messages]);
}
