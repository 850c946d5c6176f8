/** The service that keeps the app running, as one owner sees it. */
export interface BackgroundOnlinePort {
  readonly start: (owner: string, title: string, body: string) => Promise<boolean>;
  readonly stop: (owner: string) => Promise<unknown>;
  readonly isRunning: (owner: string) => Promise<boolean>;
  readonly update: (owner: string, body: string) => Promise<boolean>;
}

/** Starts, follows and stops the service for one owner. What a later start or stop has overtaken changes nothing. */
export class BackgroundOnlineSession {
  /** Names this session to the device: every call carries it. */
  readonly owner: string;
  readonly #port: BackgroundOnlinePort;
  /** Whether the service may run now. */
  readonly #isCurrent: () => boolean;
  /** Told whenever `enabled` changes. */
  readonly #changed: () => void;
  #enabled = false;
  #disposed = false;
  #starting = false;
  /** Raised by every start and stop. */
  #revision = 0;
  /** What the service's notification says now. */
  #title = "";
  #body = "";

  constructor(
    owner: string,
    port: BackgroundOnlinePort,
    isCurrent: () => boolean,
    changed: () => void,
  ) {
    this.owner = owner;
    this.#port = port;
    this.#isCurrent = isCurrent;
    this.#changed = changed;
  }

  /** The service is known to run. */
  get enabled(): boolean {
    return this.#enabled;
  }

  async enable(title: string, body: string, signal?: AbortSignal): Promise<void> {
    const mayRun = () => !this.#disposed && this.#isCurrent() && !signal?.aborted;
    if (!mayRun() || this.#starting || this.#enabled) return;
    this.#revision += 1;
    const revision = this.#revision;
    this.#starting = true;
    try {
      const isRunning = await this.#port.start(this.owner, title, body);
      if (!mayRun() || revision !== this.#revision) {
        await this.#port.stop(this.owner);
        return;
      }
      if (!isRunning) throw new Error("后台在线未能启动。（MOBILE-BG-01）");
      this.#enabled = true;
      this.#title = title;
      this.#body = body;
      this.#changed();
    } catch (failure) {
      // What went wrong first is what counts.
      await this.#port.stop(this.owner).catch(() => undefined);
      const isOvertaken = this.#disposed || revision !== this.#revision || signal?.aborted;
      if (!isOvertaken) throw failure;
    } finally {
      this.#starting = false;
    }
  }

  /** In another language the service begins anew, and never stops: out of sight it could not start again. */
  async rename(title: string, body: string): Promise<void> {
    if (!this.#enabled || title === this.#title || this.#disposed || !this.#isCurrent()) return;
    this.#title = title;
    this.#body = body;
    await this.#port.start(this.owner, title, body);
  }

  async disable(): Promise<void> {
    this.#revision += 1;
    await this.#port.stop(this.owner);
    this.#enabled = false;
    this.#body = "";
    if (!this.#disposed) this.#changed();
  }

  /** Keeps the text of the notification true. `verify`: asks whether the service still runs. */
  async refresh(body: string, verify = false): Promise<void> {
    if (this.#disposed) return;
    if (!this.#isCurrent()) {
      if (this.#enabled || this.#starting) await this.disable();
      return;
    }
    if (!this.#enabled) return;
    const revision = this.#revision;
    const isOvertaken = () => this.#disposed || revision !== this.#revision;
    const isRunning = verify ? await this.#port.isRunning(this.owner) : true;
    if (isOvertaken()) return;
    const isEnabled =
      isRunning && body !== this.#body ? await this.#port.update(this.owner, body) : isRunning;
    if (isOvertaken()) return;
    this.#body = isEnabled ? body : "";
    if (isEnabled) return;
    this.#enabled = false;
    this.#changed();
  }

  async dispose(): Promise<void> {
    this.#disposed = true;
    await this.disable();
  }
}
