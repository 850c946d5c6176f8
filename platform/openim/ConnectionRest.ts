/** A network that lets a connection be quiet for so long lets it rest. */
const QUIET_MS = 3 * 60_000;
const PAUSE_MS = 60 * 60_000;
/** The device tells of a change of its network a little before or after its connections end. */
const EXCUSED_MS = 10_000;

/**
 * Whether the connection may rest, quiet for minutes, while the device sleeps. Some networks end a quiet one: after two
 * in a row none rests for an hour, or until the app is opened.
 */
export class ConnectionRest {
  readonly #now: () => number;
  #isInBackground = false;
  #isOn = false;
  /** The last sign of life of a connection that rests. It counts until the next one, also if the connection is woken. */
  #quietSince: number | undefined;
  #losses = 0;
  #pausedUntil = 0;
  #lostAt = Number.NEGATIVE_INFINITY;

  constructor(now: () => number) {
    this.#now = now;
  }

  get isInBackground(): boolean {
    return this.#isInBackground;
  }

  /** This connection rests. */
  get isOn(): boolean {
    return this.#isOn;
  }

  setInBackground(isInBackground: boolean): void {
    this.#isInBackground = isInBackground;
    if (!isInBackground) this.#pausedUntil = 0;
  }

  /** Decides for the connection that is there now. */
  decide(): void {
    const pauseMs = this.#pausedUntil - this.#now();
    // It is longer only after the device's clock was put back.
    this.#isOn = this.#isInBackground && (pauseMs <= 0 || pauseMs > PAUSE_MS);
    if (this.#isOn) this.#quietSince ??= this.#now();
  }

  heard(): void {
    if (this.#quietSince === undefined) return;
    const now = this.#now();
    if (now - this.#quietSince >= QUIET_MS) this.#losses = 0;
    this.#quietSince = this.#isOn ? now : undefined;
  }

  /** What was lost just now is no sign of a network that ends quiet connections. */
  excuse(): void {
    if (this.#now() - this.#lostAt > EXCUSED_MS) return;
    this.#lostAt = Number.NEGATIVE_INFINITY;
    this.#losses -= 1;
    if (this.#losses < 2) this.#pausedUntil = 0;
  }

  /** The next connection begins as any other. `isLost`: nobody here has closed this one. */
  end(isLost: boolean): void {
    if (isLost && this.#quietSince !== undefined) {
      this.#losses += 1;
      this.#lostAt = this.#now();
      if (this.#losses >= 2) this.#pausedUntil = this.#now() + PAUSE_MS;
    }
    this.#isOn = false;
    this.#quietSince = undefined;
  }
}
