/** Where both clocks are right, or nearly, the device's own is used. */
const TOLERANCE_MS = 1000;
/** Hardly anything is on its way for longer. */
const LONGEST_WAY_MS = 5000;

/** The service's time, by which it orders messages and ends mutes. Few devices are set to the second. */
export class ServiceClock {
  readonly #now: () => number;
  #leadMs = 0;

  constructor(now: () => number) {
    this.#now = now;
  }

  /** How far the service is ahead of this device. It changes seldom, so that times reckoned with it can be compared. */
  get leadMs(): number {
    return this.#leadMs;
  }

  readonly now = (): number => this.#now() + this.#leadMs;

  /** Takes in when the service has sent something. That is a little ago: the largest lead is the truest. */
  hear(sentAt: number): void {
    const leadMs = sentAt - this.#now();
    const difference = leadMs - this.#leadMs;
    if (difference > TOLERANCE_MS || difference < -LONGEST_WAY_MS) this.#leadMs = leadMs;
  }
}
