import {
  addNotificationReceivedListener,
  addPushTokenListener,
  getDevicePushTokenAsync,
} from "expo-notifications";
import type { PushTokensDoor } from "./pushTokensDoor";

export const pushTokens: PushTokensDoor | undefined = {
  read: () => getDevicePushTokenAsync(),
  subscribe: (listener) => addPushTokenListener(listener),
  onReceived: (listener) => addNotificationReceivedListener(listener),
};
