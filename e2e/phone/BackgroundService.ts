/** The part of the phone that the service needs. */
export interface ServiceSurroundings {
  /** Starts the app's task of this name; gives the end of it. */
  readonly startTask: (name: string) => () => void;
  readonly mayNotify: () => boolean;
  readonly emit: (event: string, value: unknown) => void;
}

const NAME = "VelmarBackgroundOnline";

/** The app's own service, which keeps it at work in the background. It ends with the app. */
export class BackgroundService {
  readonly #phone: ServiceSurroundings;
  #running: { owner: string; title: string; body: string; end: () => void } | undefined;
  #watcher: string | undefined;

  constructor(phone: ServiceSurroundings) {
    this.#phone = phone;
  }

  /** What its notification says. */
  get text(): string | undefined {
    return this.#running && `${this.#running.title}: ${this.#running.body}`;
  }

  tellOfNetwork(available: boolean): void {
    const owner = this.#watcher;
    if (owner !== undefined) this.#phone.emit("VelmarBackgroundNetwork", { owner, available });
  }

  /** What the app calls. */
  readonly module = {
    start: async (owner: string, title: string, body: string) => {
      if (!this.#phone.mayNotify()) return false;
      this.#running?.end();
      this.#running = { owner, title, body, end: this.#phone.startTask(NAME) };
      return true;
    },
    stop: async (owner: string) => {
      if (!this.#runsFor(owner)) return;
      this.#running?.end();
      this.#running = undefined;
    },
    isRunning: async (owner: string) => this.#runsFor(owner),
    update: async (owner: string, body: string) => {
      if (this.#running && this.#runsFor(owner)) this.#running.body = body;
      return this.#runsFor(owner);
    },
    watchNetwork: async (owner: string) => {
      this.#watcher = owner;
      this.tellOfNetwork(true);
    },
    unwatchNetwork: async (owner: string) => {
      if (this.#watcher === owner) this.#watcher = undefined;
    },
    getNotificationDeliveryPermission: () => (this.#phone.mayNotify() ? 1 : 0),
    getPowerState: async () => ({
      batteryOptimized: false,
      backgroundRestricted: false,
      powerSaveMode: false,
      xiaomi: false,
      lastStopForPower: false,
    }),
    openBatterySettings: async () => undefined,
  };

  #runsFor(owner: string): boolean {
    return this.#running?.owner === owner;
  }
}
