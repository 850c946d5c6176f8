import { SerialQueue } from "../../lib/serialQueue";
import { PhonePermission } from "./PhonePermission";

interface Content {
  readonly title: string;
  readonly body: string;
  readonly data: object;
  readonly badge?: number;
}

interface DeviceNotification {
  readonly date: number;
  readonly request: {
    readonly identifier: string;
    readonly content: {
      readonly title: string;
      readonly body: string;
      readonly badge: number | null;
      readonly dataString: string;
    };
    readonly trigger: object | null;
  };
}

/** The app, as the system knows it. */
export interface NotifiedApp {
  readonly isInFront: () => boolean;
  readonly turn: (isInFront: boolean) => void;
  readonly tell: (module: string, event: string, value: object) => void;
}

export type Tap = ReturnType<PhoneNotifications["take"]>;

/** How long Android takes to hand on a message of the app to itself, and to draw a notification. */
const DELIVERY_MS = 3;
const DRAWING_MS = 30;

/** Android shows so many of an app, with that of its service and a summary of the others. */
const MOST_SHOWN = 25 - 2;

/** The package lists the service's as well, in its own way. */
const OF_SERVICE: DeviceNotification = {
  date: 0,
  request: {
    identifier: "expo-notifications://foreign_notifications?id=1",
    content: {
      title: "Pelio Chat background online",
      body: "",
      badge: null,
      dataString: '{"android.showWhen":false}',
    },
    trigger: null,
  },
};

/** What the phone shows: it outlives the app. */
export class PhoneNotifications {
  readonly permission = new PhonePermission();
  readonly #shown = new Map<string, DeviceNotification>();
  /** For everything it does, the package sends the app a message; they come one after another. */
  readonly #deliveries = new SerialQueue();
  #app: NotifiedApp | undefined;
  #lastTap: Tap | undefined;

  get texts(): string[] {
    return [...this.#shown.values()].map(textOf);
  }

  /** What the app's icon says: Android adds up how much each notification stands for. */
  get iconNumber(): number {
    return [...this.#shown.values()].reduce(
      (sum, { request }) => sum + (request.content.badge || 1),
      0,
    );
  }

  /** A tap on a notification, which goes with it. */
  take(text: string) {
    const notification = [...this.#shown.values()].find((shown) => textOf(shown) === text);
    if (!notification) throw new Error(`None says "${text}", only ${JSON.stringify(this.texts)}`);
    this.#shown.delete(notification.request.identifier);
    return { actionIdentifier: "expo.modules.notifications.actions.DEFAULT", notification };
  }

  /** A tap while the app runs, which comes to the front. */
  tap(text: string): void {
    this.#lastTap = this.take(text);
    const event = "onDidReceiveNotificationResponse";
    this.#app?.tell("ExpoNotificationsEmitter", event, this.#lastTap);
    this.#app?.turn(true);
  }

  /** What an app calls. */
  modules(app: NotifiedApp, startingTap: Tap | undefined) {
    this.#app = app;
    this.#lastTap = startingTap;
    const asked = new Map<string, DeviceNotification>();
    const receive = (notification: DeviceNotification) => {
      const { identifier } = notification.request;
      if (!app.isInFront()) return void this.#deliver(() => this.#show(notification));
      // An app that the person sees is asked.
      asked.set(identifier, notification);
      const question = { id: identifier, notification };
      app.tell("ExpoNotificationsHandlerModule", "onHandleNotification", question);
    };
    return {
      ExpoNotificationPermissionsModule: this.permission.calls("", app.turn),
      ExpoNotificationScheduler: {
        scheduleNotificationAsync: async (
          identifier: string,
          { title, body, data, badge }: Content,
          { channelId }: { channelId: string },
        ) => {
          const content = { title, body, badge: badge ?? null, dataString: JSON.stringify(data) };
          const request = { identifier, content, trigger: { channelId } };
          // It answers before the notification has come any further.
          await this.#deliver(
            () => void this.#deliver(() => receive({ date: Date.now(), request })),
          );
          return identifier;
        },
      },
      ExpoNotificationsHandlerModule: {
        handleNotificationAsync: async (id: string, behavior: Record<string, boolean>) => {
          const notification = asked.get(id);
          asked.delete(id);
          if (!notification) throw new Error(`The notification ${id} was handled already`);
          const { shouldShowBanner, shouldShowList } = behavior;
          await this.#deliver(() => {
            if (shouldShowBanner || shouldShowList) this.#show(notification);
          });
        },
      },
      ExpoNotificationPresenter: {
        getPresentedNotificationsAsync: () =>
          this.#deliver(() => [OF_SERVICE, ...this.#shown.values()]),
        dismissNotificationAsync: (identifier: string) =>
          this.#deliver(() => void this.#shown.delete(identifier)),
      },
      ExpoBadgeModule: {
        setBadgeCountAsync: async (count: number) => {
          if (count === 0) this.#shown.clear();
          return true;
        },
      },
      ExpoNotificationsEmitter: {
        getLastNotificationResponse: () => this.#lastTap ?? null,
        clearLastNotificationResponse: () => {
          this.#lastTap = undefined;
        },
      },
    };
  }

  #deliver<Result>(work: () => Result): Promise<Result> {
    return this.#deliveries.run(async () => {
      await new Promise((resolve) => setTimeout(resolve, DELIVERY_MS));
      return work();
    });
  }

  /** Android drops what goes beyond its limit. */
  #show(notification: DeviceNotification): void {
    const { identifier } = notification.request;
    setTimeout(() => {
      const hasRoom = this.#shown.has(identifier) || this.#shown.size < MOST_SHOWN;
      if (this.permission.isGranted() && hasRoom) this.#shown.set(identifier, notification);
    }, DRAWING_MS);
  }
}

const textOf = ({ request: { content } }: DeviceNotification) =>
  `${content.title}: ${content.body}`;
