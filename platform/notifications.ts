import * as Notifications from "expo-notifications";
import { type TurboModule, TurboModuleRegistry } from "react-native";
import { withDeadline } from "../core/kernel/deadline";
import { SerialQueue } from "../lib/serialQueue";
import type { ChannelSettings, NewNotification, NotificationsDoor } from "./notificationsDoor";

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

  schedule: (notification) => inTurn(() => show(notification)),
  presented: () => inTurn(() => Notifications.getPresentedNotificationsAsync()),
  // Every notification is shown at once.
  scheduled: async () => [],
  cancel: async () => undefined,
  dismiss: (identifier) => Notifications.dismissNotificationAsync(identifier),
  // Android counts what it shows. The package would take down every notification for a 0.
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

const queue = new SerialQueue();
/** Long after any answer of a phone: one that never comes must not keep the next notifications from showing. */
const LONGEST_MS = 10_000;

/** One after another: each needs room of its own, and whoever lists them later finds it there. */
const inTurn = <Result>(task: () => Promise<Result>): Promise<Result> =>
  queue.run(() => withDeadline(task, { timeoutMs: LONGEST_MS }));

/** Android shows 25 of an app, its service's and its own summaries included, and silently drops every further one. */
const MOST_SHOWN = 20;
/** One that it has not shown by then it does not show: the person may have turned off the channel. */
const MOST_LOOKS = 20;

async function show(notification: NewNotification): Promise<string> {
  const { title, body, sound, data, channelId } = notification;
  // The notification counts, whatever becomes of the older ones.
  await makeRoom(pageOf(data)).catch(() => undefined);
  const identifier = await Notifications.scheduleNotificationAsync({
    ...(notification.identifier !== undefined && { identifier: notification.identifier }),
    // Without a badge each counts as one: Android adds them up.
    content: { title, body, sound, data: { ...data } },
    trigger: { channelId },
  });
  await untilShown(identifier).catch(() => undefined);
  return identifier;
}

/**
 * Before Android drops the newest, older ones go, and the last of a chat or of a list of requests goes last: a chat that
 * says much must not take down the one message of another.
 */
async function makeRoom(nextPage: string): Promise<void> {
  const shown = await Notifications.getPresentedNotificationsAsync();
  // The package names those of others, such as the service's, by an address.
  const own = shown
    .filter(({ request }) => !request.identifier.startsWith("expo-notifications:"))
    .sort((one, other) => one.date - other.date);
  const pages = [...own.map(({ request }) => pageOf(request.content.data)), nextPage];
  const leaving = own
    .map(({ request: { identifier } }, index) => {
      return { identifier, isLast: !pages.includes(pages[index] ?? "", index + 1) };
    })
    .sort((one, other) => Number(one.isLast) - Number(other.isLast))
    .slice(0, Math.max(0, own.length + 1 - MOST_SHOWN));
  await Promise.all(
    leaving.map(({ identifier }) => Notifications.dismissNotificationAsync(identifier)),
  );
}

/** Where a tap on it leads. */
function pageOf(data: Readonly<Record<string, unknown>> | undefined): string {
  return JSON.stringify([data?.["conversationId"], data?.["kind"], data?.["groupId"]]);
}

/** The package answers before Android shows it: until then it can't be taken down. */
async function untilShown(identifier: string): Promise<void> {
  for (let look = 0; look < MOST_LOOKS; look += 1) {
    const shown = await Notifications.getPresentedNotificationsAsync();
    if (shown.some(({ request }) => request.identifier === identifier)) return;
  }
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
