import * as Notifications from "expo-notifications";
import type { ChannelSettings, NotificationsDoor } from "./notificationsDoor";

const { AndroidImportance, AndroidNotificationVisibility } = Notifications;

export const notifications: NotificationsDoor = {
  permission: () => Notifications.getPermissionsAsync(),
  requestPermission: () =>
    Notifications.requestPermissionsAsync({
      ios: { allowAlert: true, allowSound: true, allowBadge: true, allowProvisional: false },
    }),

  async setChannel(id, { name, sound }) {
    const silence = { sound: null, enableVibrate: false };
    await Notifications.setNotificationChannelAsync(id, {
      name,
      importance: AndroidImportance.DEFAULT,
      ...(!sound && silence),
    });
  },
  async channel(id) {
    const channel = await Notifications.getNotificationChannelAsync(id);
    if (!channel) return undefined;
    return {
      importance: LEVELS.get(channel.importance) ?? "min",
      hasSound: channel.sound !== null,
      lockscreen: VISIBILITIES.get(channel.lockscreenVisibility),
    };
  },

  schedule: ({ identifier, title, body, badge, sound, data, channelId }) =>
    Notifications.scheduleNotificationAsync({
      ...(identifier !== undefined && { identifier }),
      content: { title, body, sound, data: { ...data }, ...(badge !== undefined && { badge }) },
      trigger: { channelId },
    }),
  presented: () => Notifications.getPresentedNotificationsAsync(),
  scheduled: () => Notifications.getAllScheduledNotificationsAsync(),
  dismiss: (identifier) => Notifications.dismissNotificationAsync(identifier),
  cancel: (identifier) => Notifications.cancelScheduledNotificationAsync(identifier),
  async setBadge(count) {
    await Notifications.setBadgeCountAsync(count);
  },

  setPresenter(presenter) {
    Notifications.setNotificationHandler(
      presenter
        ? {
            async handleNotification(notification) {
              const { shown, sound } = await presenter(notification);
              return {
                shouldShowBanner: shown,
                shouldShowList: shown,
                shouldSetBadge: shown,
                shouldPlaySound: sound,
              };
            },
          }
        : null,
    );
  },
  onTap(listener) {
    const subscription = Notifications.addNotificationResponseReceivedListener(listener);
    return () => subscription.remove();
  },
  lastTap: async () => Notifications.getLastNotificationResponse() ?? undefined,
  clearLastTap: async () => Notifications.clearLastNotificationResponse(),
};

const LEVELS: ReadonlyMap<Notifications.AndroidImportance, ChannelSettings["importance"]> = new Map(
  [
    [AndroidImportance.NONE, "none"],
    [AndroidImportance.MIN, "min"],
    [AndroidImportance.LOW, "low"],
    [AndroidImportance.DEFAULT, "default"],
    [AndroidImportance.HIGH, "high"],
    [AndroidImportance.MAX, "max"],
  ],
);

const VISIBILITIES: ReadonlyMap<
  Notifications.AndroidNotificationVisibility,
  ChannelSettings["lockscreen"]
> = new Map([
  [AndroidNotificationVisibility.SECRET, "secret"],
  [AndroidNotificationVisibility.PRIVATE, "private"],
  [AndroidNotificationVisibility.PUBLIC, "public"],
]);
