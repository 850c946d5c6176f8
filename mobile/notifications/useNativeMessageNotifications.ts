import { useEffect, useState } from "react";
import { appState, attention } from "../../platform/appState";
import { deviceFacts } from "../../platform/deviceFacts";
import { nativeModule } from "../../platform/nativeModule";
import { notifications } from "../../platform/notifications";
import { openWindows } from "../../platform/openWindows";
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
import { systemNotifications } from "./messages/systemNotifications";

const device: MessageNotificationsDevice = {
  notifications,
  system: systemNotifications,
  openWindows,
  appState: attention,
  now: Date.now,
  locales: deviceFacts.locales.getSnapshot,
  permission: notificationDeliveryAllowed,
  ensureChannel: ensureNativeMessageChannel,
  beginWork: createNotificationWork(appState, () =>
    nativeModule<NotificationWorkScheduler>("ExpoNotificationScheduler"),
  ),
};

/** Shows, opens and clears the notifications of the signed-in account. */
export function useNativeMessageNotifications(input: MessageNotificationsInput): void {
  const [messages] = useState(() => new MessageNotifications(device));
  useEffect(() => {
    messages.update(input);
  });
  useEffect(() => () => messages.stop(), [messages]);
}
