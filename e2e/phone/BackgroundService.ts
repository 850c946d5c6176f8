import type { PhoneClock } from "./PhoneClock";

/** The part of the phone that the service needs. */
export interface ServiceSurroundings {
  readonly clock: PhoneClock;
  /** Starts the app's task of this name; gives the end of it. */
  readonly startTask: (name: string) => () => void;
  readonly mayNotify: () => boolean;
  readonly emit: (event: string, value: unknown) => void;
}

interface Running {
  readonly owner: string;
  readonly title: string;
  /** What it says while there is a connection. */
  readonly connected: string;
  readonly body: string;
  readonly end: () => void;
}

const NAME = "VelmarBackgroundOnline";
const ALARM_EVERY_MS = 9 * 60_000;
const LOOK_MS = 5000;
const SETTLING_MS = 45_000;
const NEWS_MS = 10_000;

/** The app's own service, which keeps it at work in the background. It ends with the app. */
export class BackgroundService {
  readonly #phone: ServiceSurroundings;
  readonly #alarms: ReturnType<typeof setInterval>;
  #running: Running | undefined;
  #nextAlarm = 0;
  #watcher: string | undefined;
  #hasNetwork = true;

  constructor(phone: ServiceSurroundings) {
    this.#phone = phone;
    this.#alarms = setInterval(() => {
      if (phone.clock.elapsed >= this.#nextAlarm) this.lookAfter();
    }, 10);
  }

  end(): void {
    clearInterval(this.#alarms);
  }

  /** What its notification says. */
  get text(): string | undefined {
    return this.#running && `${this.#running.title}: ${this.#running.body}`;
  }

  tellOfNetwork(available: boolean): void {
    this.#hasNetwork = available;
    const owner = this.#watcher;
    if (owner === undefined) return;
    if (this.#running) {
      this.#phone.clock.wake(this.#isConnected ? NEWS_MS : this.#settlingMs);
    }
    this.#phone.emit("VelmarBackgroundNetwork", { owner, available });
  }

  /** With every alarm, and when the person leaves the app. */
  lookAfter(): void {
    const { clock, emit } = this.#phone;
    this.#nextAlarm = clock.elapsed + ALARM_EVERY_MS;
    if (!this.#running) return;
    clock.wake(this.#isConnected ? LOOK_MS : this.#settlingMs);
    emit("VelmarBackgroundAlarm", null);
  }

  /** What the app calls. */
  readonly module = {
    start: async (owner: string, title: string, body: string) =>
      this.#run({ owner, title, connected: body, body }),
    stop: async (owner: string) => {
      if (this.#runsFor(owner)) this.#stop();
    },
    isRunning: async (owner: string) => this.#runsFor(owner),
    update: async (owner: string, body: string) => {
      if (!this.#running || !this.#runsFor(owner)) return false;
      return this.#run({ ...this.#running, body });
    },
    watchNetwork: async (owner: string) => {
      this.#watcher = owner;
      this.tellOfNetwork(true);
    },
    unwatchNetwork: async (owner: string) => {
      if (this.#watcher === owner) this.#watcher = undefined;
    },
    getNotificationDeliveryPermission: () => {
      if (this.#running) this.#phone.clock.stayAwake(NEWS_MS);
      return this.#phone.mayNotify() ? 1 : 0;
    },
    getPowerState: async () => ({
      batteryOptimized: false,
      backgroundRestricted: false,
      powerSaveMode: false,
      xiaomi: false,
      lastStopForPower: false,
    }),
    openBatterySettings: async () => undefined,
  };

  /** It has to show itself: whoever turns off its notification ends it. */
  #run(next: Omit<Running, "end">): boolean {
    if (!this.#phone.mayNotify()) {
      this.#stop();
      return false;
    }
    const end = this.#running?.end ?? this.#phone.startTask(NAME);
    this.#running = { ...next, end };
    this.#settle();
    return true;
  }

  #stop(): void {
    this.#running?.end();
    this.#running = undefined;
  }

  get #isConnected(): boolean {
    return this.#running?.body === this.#running?.connected;
  }

  /** Time to have a new connection, and less once it is there. */
  #settle(): void {
    const { clock } = this.#phone;
    if (this.#isConnected) clock.stayAwake(NEWS_MS, true);
    else clock.stayAwake(this.#settlingMs);
  }

  /** Without a network there is nothing to wait for. */
  get #settlingMs(): number {
    return this.#hasNetwork ? SETTLING_MS : LOOK_MS;
  }

  #runsFor(owner: string): boolean {
    return this.#running?.owner === owner;
  }
}
