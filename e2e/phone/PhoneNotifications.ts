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
      readonly badge: number;
      readonly dataString: string;
    };
    readonly trigger: object;
  };
}

/** The app, as the system knows it. */
export interface NotifiedApp {
  readonly isInFront: () => boolean;
  readonly turn: (isInFront: boolean) => void;
  readonly tell: (module: string, event: string, value: object) => void;
}

export type Tap = ReturnType<PhoneNotifications["take"]>;

const MOST_SHOWN = 25;

/** What the phone shows, and whether the person lets the app show it: both outlive the app. */
export class PhoneNotifications {
  readonly #shown = new Map<string, DeviceNotification>();
  #permission: "never asked" | "granted" | "refused" = "never asked";
  #question: ((allow: boolean) => void) | undefined;
  #app: NotifiedApp | undefined;
  #lastTap: Tap | undefined;

  get texts(): string[] {
    return [...this.#shown.values()].map(textOf);
  }

  /** What the app's icon says: Android adds up how much each notification stands for. */
  get iconNumber(): number {
    return [...this.#shown.values()].reduce((sum, { request }) => sum + request.content.badge, 0);
  }

  get asks(): boolean {
    return this.#question !== undefined;
  }

  readonly isAllowed = (): boolean => this.#permission === "granted";
  readonly isRefused = (): boolean => this.#permission === "refused";

  answer(allow: boolean): void {
    if (!this.#question) throw new Error("The phone asks nothing.");
    this.#question(allow);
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
    return {
      ExpoNotificationPermissionsModule: {
        getPermissionsAsync: async () => this.#answer,
        requestPermissionsAsync: async () => {
          if (!this.isAllowed()) await this.#ask(app);
          return this.#answer;
        },
      },
      ExpoNotificationScheduler: {
        getAllScheduledNotificationsAsync: async () => [],
        scheduleNotificationAsync: async (
          identifier: string,
          { title, body, data, badge = 1 }: Content,
          trigger: object,
        ) => {
          const content = { title, body, badge, dataString: JSON.stringify(data) };
          const notification = { date: Date.now(), request: { identifier, content, trigger } };
          // Only an app that the person sees is asked.
          if (app.isInFront()) {
            asked.set(identifier, notification);
            const question = { id: identifier, notification };
            app.tell("ExpoNotificationsHandlerModule", "onHandleNotification", question);
          } else this.#show(notification);
          return identifier;
        },
      },
      ExpoNotificationsHandlerModule: {
        handleNotificationAsync: async (id: string, behavior: { shouldShowList?: boolean }) => {
          const notification = asked.get(id);
          asked.delete(id);
          if (notification && behavior.shouldShowList) this.#show(notification);
        },
      },
      ExpoNotificationPresenter: {
        getPresentedNotificationsAsync: async () => [...this.#shown.values()],
        dismissNotificationAsync: async (identifier: string) => void this.#shown.delete(identifier),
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

  /** Android drops what goes beyond its limit. */
  #show(notification: DeviceNotification): void {
    const hasRoom = this.#shown.size < MOST_SHOWN;
    if (this.isAllowed() && hasRoom) {
      this.#shown.set(notification.request.identifier, notification);
    }
  }

  /** Also before the person was asked, Android shows nothing, which the package calls "denied". */
  get #answer() {
    const granted = this.isAllowed();
    return { status: granted ? "granted" : "denied", granted, canAskAgain: true };
  }

  async #ask(app: NotifiedApp): Promise<void> {
    app.turn(false);
    const allow = await new Promise<boolean>((resolve) => {
      this.#question = resolve;
    });
    this.#question = undefined;
    this.#permission = allow ? "granted" : "refused";
    // The app hears of the answer first, then that it is in front again.
    setImmediate(() => app.turn(true));
  }
}

const textOf = ({ request: { content } }: DeviceNotification) =>
  `${content.title}: ${content.body}`;
