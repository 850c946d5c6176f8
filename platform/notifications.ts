import * as Notifications from "expo-notifications";
import { type TurboModule, TurboModuleRegistry } from "react-native";
import type { ChannelSettings, NotificationsDoor } from "./notificationsDoor";

const { AndroidImportance, AndroidNotificationVisibility } = Notifications;

export const notifications: NotificationsDoor = {
  async permission() {
    const answer = await Notifications.getPermissionsAsync();
    // Android shows nothing before the person has allowed it, which the package calls "denied" as well.
    const isOpen = answer.status === "denied" && answer.canAskAgain && !(await wasRefused());
    return isOpen ? { ...answer, status: "undetermined" } : answer;
  },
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

  async schedule({ identifier, title, body, sound, data, channelId }) {
    // The notification counts, whatever becomes of the older ones.
    await makeRoom().catch(() => undefined);
    return Notifications.scheduleNotificationAsync({
      ...(identifier !== undefined && { identifier }),
      // Its badge is left out: Android adds them all up, and counts one for a notification without any.
      content: { title, body, sound, data: { ...data } },
      trigger: { channelId },
    });
  },
  presented: () => Notifications.getPresentedNotificationsAsync(),
  scheduled: () => Notifications.getAllScheduledNotificationsAsync(),
  dismiss: (identifier) => Notifications.dismissNotificationAsync(identifier),
  cancel: (identifier) => Notifications.cancelScheduledNotificationAsync(identifier),
  // Android counts the notifications that it shows. The package's number never goes again: for 0 the package takes down
  // every notification of the app instead.
  setBadge: async () => undefined,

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

/**
 * Android shows 25 of an app, its service's and its own summaries included, and silently drops every further one. The
 * last few are still on their way when the next one is made room for.
 */
const MOST_SHOWN = 16;

/** The oldest go before Android drops the newest. */
async function makeRoom(): Promise<void> {
  const shown = await Notifications.getPresentedNotificationsAsync();
  // The package names those of others, such as the service's, by an address.
  const own = shown.filter(({ request }) => !request.identifier.startsWith("expo-notifications:"));
  const oldest = own.sort((one, other) => one.date - other.date);
  const surplus = oldest.slice(0, Math.max(0, own.length + 1 - MOST_SHOWN));
  await Promise.all(
    surplus.map(({ request }) => Notifications.dismissNotificationAsync(request.identifier)),
  );
}

interface AndroidPermissions extends TurboModule {
  /** Android's way to say that the person has refused before. */
  readonly shouldShowRequestPermissionRationale: (permission: string) => Promise<boolean>;
}

async function wasRefused(): Promise<boolean> {
  const permissions = TurboModuleRegistry.get<AndroidPermissions>("PermissionsAndroid");
  const name = "android.permission.POST_NOTIFICATIONS";
  try {
    return (await permissions?.shouldShowRequestPermissionRationale(name)) ?? true;
  } catch {
    // Nobody can be asked while the app has no screen.
    return true;
  }
}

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
