/** The system's notifications, seen from the app. */
export interface NotificationsDoor {
  /** What the system says of the permission, as it says it; rejects with "ERR_UNAVAILABLE" where it has none. */
  readonly permission: () => Promise<unknown>;
  /** Asks the person, where the system still lets the app ask. */
  readonly requestPermission: () => Promise<unknown>;

  /** Makes the channel, or gives it this definition again; a browser has no channels to make. */
  readonly setChannel: (id: string, channel: ChannelDefinition) => Promise<void>;
  readonly channel: (id: string) => Promise<ChannelSettings | undefined>;

  /** Shows a notification at once and gives its identifier; one of the same identifier is replaced. */
  readonly schedule: (notification: NewNotification) => Promise<string>;
  readonly presented: () => Promise<readonly DeviceNotification[]>;
  readonly scheduled: () => Promise<readonly NotificationRequest[]>;
  /** Both succeed when no notification has the identifier. */
  readonly dismiss: (identifier: string) => Promise<void>;
  readonly cancel: (identifier: string) => Promise<void>;
  /** How much waits for the person, where the system does not count that itself; 0 for nothing. */
  readonly setBadge: (count: number) => Promise<void>;

  /** Who is asked about every notification that arrives while the app runs; without anybody none is shown. */
  readonly setPresenter: (presenter: Presenter | undefined) => void;
  readonly onTap: (listener: (tap: NotificationTap) => void) => () => void;
  /** The last tap, also one that started the app. */
  readonly lastTap: () => Promise<NotificationTap | undefined>;
  readonly clearLastTap: () => Promise<void>;
}

export interface ChannelDefinition {
  readonly name: string;
  /** One without sound does not vibrate either. */
  readonly sound: boolean;
}

/** How prominent a channel is, the lowest first. */
export const CHANNEL_LEVELS = ["none", "min", "low", "default", "high", "max"] as const;

/** What the person made of a channel in the system's settings. */
export interface ChannelSettings {
  readonly importance: (typeof CHANNEL_LEVELS)[number];
  readonly hasSound: boolean;
  readonly lockscreen: "secret" | "private" | "public" | undefined;
}

export interface NewNotification {
  readonly identifier?: string | undefined;
  /** What it tells of. Of several windows that tell of the same, one shows it. */
  readonly subject: string;
  readonly title: string;
  readonly body: string;
  readonly sound: boolean;
  readonly data: Readonly<Record<string, unknown>>;
  readonly channelId: string;
}

export interface NotificationRequest {
  readonly identifier: string;
  readonly content: { readonly data?: unknown };
}

/** Anybody may have pushed it: its parts are checked by whoever reads them. */
export interface DeviceNotification {
  readonly request: NotificationRequest & { readonly trigger: unknown };
}

export interface NotificationTap {
  /** `DEFAULT_TAP` for a tap on the notification itself, else the name of its button. */
  readonly actionIdentifier: string;
  readonly notification: DeviceNotification;
}

export const DEFAULT_TAP = "expo.modules.notifications.actions.DEFAULT";

export interface Presentation {
  readonly shown: boolean;
  readonly sound: boolean;
}

export type Presenter = (notification: DeviceNotification) => Promise<Presentation>;
