import { madeOnce } from "../lib/madeOnce";
import { exclusively } from "./exclusive";
import {
  DEFAULT_TAP,
  type NotificationsDoor,
  type NotificationTap,
  type Presenter,
} from "./notificationsDoor";

/** Notifications of the browser, shown by `public/notificationWorker.js`. */

const isSupported = "Notification" in globalThis && "serviceWorker" in navigator;
const isAllowed = () => isSupported && Notification.permission === "granted";

/** A browser that lists its notifications while it shows another one may forget that one. */
const LOCK = "notifications";

/** Where the worker leaves a tap for a page that does not listen yet. */
const STARTING_TAP = "notification-tap";

const tapListeners = new Set<(tap: NotificationTap) => void>();
let lastTap: Promise<NotificationTap | undefined> | undefined;
let presenter: Presenter | undefined;
const appTitle = document.title;

export const notifications: NotificationsDoor = {
  async permission() {
    return answerOf(isSupported ? Notification.permission : undefined);
  },
  async requestPermission() {
    return answerOf(isSupported ? await Notification.requestPermission() : undefined);
  },

  setChannel: async () => undefined,
  channel: async () => undefined,

  async schedule({ identifier = crypto.randomUUID(), subject, title, body, sound, data }) {
    const request = { identifier, trigger: null, content: { data } };
    const presentation = await presenter?.({ request });
    if (!presentation?.shown) return identifier;
    const { registration, windowId } = await openWorker();
    const options = {
      tag: identifier,
      body,
      silent: !sound || !presentation.sound,
      icon: "/favicon.ico",
      data: { content: data, window: windowId, subject } satisfies ShownData,
    };
    await exclusively(LOCK, async () => {
      const shown = await registration.getNotifications();
      const isToldOf = shown.some(
        ({ tag, data }) => tag !== identifier && (data as ShownData).subject === subject,
      );
      if (!isToldOf) await registration.showNotification(title, options);
    });
    return identifier;
  },
  async presented() {
    const shown = await shownNotifications();
    return shown.map(({ tag, data }) => ({ request: requestOf(tag, (data as ShownData).content) }));
  },
  // Every notification is shown at once.
  scheduled: async () => [],
  cancel: async () => undefined,
  async dismiss(identifier) {
    for (const notification of await shownNotifications(identifier)) notification.close();
  },
  async setBadge(count) {
    document.title = count > 0 ? `(${count}) ${appTitle}` : appTitle;
  },

  setPresenter(next) {
    presenter = next;
  },
  onTap(listener) {
    tapListeners.add(listener);
    return () => tapListeners.delete(listener);
  },
  lastTap() {
    lastTap ??= isAllowed() ? takeStartingTap() : Promise.resolve(undefined);
    return lastTap;
  },
  async clearLastTap() {
    lastTap = Promise.resolve(undefined);
  },
};

interface ShownData {
  readonly content: unknown;
  readonly window: string;
  readonly subject: string;
}

function requestOf(identifier: string, data: unknown) {
  return { identifier, trigger: null, content: { data } };
}

function tapOf({ identifier, data }: { identifier: string; data: unknown }): NotificationTap {
  return {
    actionIdentifier: DEFAULT_TAP,
    notification: { request: requestOf(identifier, data) },
  };
}

function answerOf(permission: NotificationPermission | undefined) {
  if (!permission) {
    // Also where the page came over plain HTTP from another machine.
    throw Object.assign(new Error("No notifications here"), { code: "ERR_UNAVAILABLE" });
  }
  const status = permission === "default" ? "undetermined" : permission;
  return { status, granted: status === "granted", canAskAgain: status !== "denied" };
}

interface OpenWorker {
  readonly registration: ServiceWorkerRegistration;
  /** How the worker knows this window. */
  readonly windowId: string;
}

const openWorker = madeOnce(startWorker);

async function startWorker(): Promise<OpenWorker> {
  await navigator.serviceWorker.register("/notificationWorker.js");
  const registration = await navigator.serviceWorker.ready;
  const { port1, port2 } = new MessageChannel();
  const windowId = await new Promise<string>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
    registration.active?.postMessage(undefined, [port2]);
  });
  return { registration, windowId };
}

async function shownNotifications(tag?: string): Promise<readonly Notification[]> {
  if (!isSupported) return [];
  // Not the permission, which this would wait for at every change of the chats. Some browsers forbid the worker.
  const registration = await navigator.serviceWorker.getRegistration("/").catch(() => undefined);
  if (!registration) return [];
  return exclusively(LOCK, () => registration.getNotifications(tag === undefined ? {} : { tag }));
}

if (isSupported) {
  navigator.serviceWorker.addEventListener("message", ({ data }) => {
    if (!data?.notificationTap) return;
    caches.delete(STARTING_TAP).catch(() => undefined);
    const tap = tapOf(data.notificationTap);
    lastTap = Promise.resolve(tap);
    for (const listener of [...tapListeners]) listener(tap);
  });
  navigator.serviceWorker.startMessages();
}

/** It belongs to this start alone, so it is taken away. */
async function takeStartingTap(): Promise<NotificationTap | undefined> {
  const stored = await caches.match("/notification-tap");
  if (!stored) return undefined;
  await caches.delete(STARTING_TAP);
  return tapOf(await stored.json());
}
