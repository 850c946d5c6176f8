/**
 * The time of a phone, which may go faster than ours. In a pocket the phone sleeps unless something keeps it awake, and
 * what runs on it stands still.
 */
export class PhoneClock {
  /** How often something has woken it. */
  wakeUps = 0;
  /** A minute fast: few are set right. */
  readonly #startedAt = Date.now() + 60_000;
  #elapsed = 0;
  #awake = 0;
  #readAt = performance.now();
  #isInPocket = false;
  #awakeUntil = 0;
  #speed = 1;

  /** Goes on while it sleeps. In its own milliseconds, as all that it says and hears. */
  get elapsed(): number {
    this.#read();
    return this.#elapsed;
  }

  /** What it shows. */
  get time(): number {
    return Math.floor(this.#startedAt + this.elapsed);
  }

  /** How much of that it was awake. */
  get awake(): number {
    this.#read();
    return this.#awake;
  }

  get isAwake(): boolean {
    return !this.#isInPocket || performance.now() < this.#awakeUntil;
  }

  /** `speed`: from now on its time goes so many times as fast as ours. */
  putAway(speed: number): void {
    this.#read();
    this.#isInPocket = true;
    // What is left of it goes faster too.
    this.#awakeUntil = this.#readAt + ((this.#awakeUntil - this.#readAt) * this.#speed) / speed;
    this.#speed = speed;
  }

  /** Something outside the app has happened. */
  wake(ms: number): void {
    if (!this.isAwake) this.wakeUps += 1;
    this.stayAwake(ms);
  }

  /**
   * For what the app does. That wakes no phone: where it comes too late, this machine was busy. `atMost`: also if it was
   * to be longer.
   */
  stayAwake(ms: number, atMost = false): void {
    this.#read();
    const until = this.#readAt + ms / this.#speed;
    this.#awakeUntil = atMost ? until : Math.max(until, this.#awakeUntil);
  }

  #read(): void {
    const now = performance.now();
    this.#elapsed += (now - this.#readAt) * this.#speed;
    const end = this.#isInPocket ? Math.min(now, this.#awakeUntil) : now;
    this.#awake += Math.max(0, end - this.#readAt) * this.#speed;
    this.#readAt = now;
  }
}
