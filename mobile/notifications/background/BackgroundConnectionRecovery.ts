import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";

const SPACING_MS = 30_000;
const LONGEST_MS = 300_000;
const JITTER_MS = 5000;
/** After something that makes success likely: the person came back, or the network did. */
const SOON_MS = 1000;

/** Asks for a new connection while there is none, more and more seldom. */
export class BackgroundConnectionRecovery {
  readonly #recover: () => Promise<unknown>;
  readonly #now: () => number;
  readonly #random: () => number;
  #phase: SessionPhase = "signed-out";
  #enabled = false;
  #retryableFailure = false;
  #hasBeenReady = false;
  /** Attempts since the session was last ready. */
  #attempt = 0;
  #lastAttempt = Number.NEGATIVE_INFINITY;
  #disposed = false;
  /** None while nobody reports it. */
  #network: boolean | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #work: Promise<void> | undefined;

  constructor(
    recover: () => Promise<unknown>,
    now: () => number = Date.now,
    random: () => number = Math.random,
  ) {
    this.#recover = recover;
    this.#now = now;
    this.#random = random;
  }

  /** `retryableFailure`: a chat that failed may be tried again. */
  sync(phase: SessionPhase, enabled: boolean, retryableFailure = false): void {
    const isSame =
      phase === this.#phase &&
      enabled === this.#enabled &&
      retryableFailure === this.#retryableFailure;
    if (isSame) return;
    const hasFailedNow = phase === "failed" && this.#phase !== "failed";
    this.#phase = phase;
    this.#enabled = enabled;
    this.#retryableFailure = retryableFailure;
    if (phase === "ready") {
      this.#hasBeenReady = true;
      this.#attempt = 0;
    }
    if (!this.eligible()) this.#cancel();
    else if (hasFailedNow) this.#rescheduleSoon();
    else this.#schedule();
  }

  networkChanged(network: boolean | undefined): void {
    if (network === this.#network) return;
    this.#network = network;
    if (network === false) this.#cancel();
    else this.#rescheduleSoon();
  }

  foreground(): void {
    if (this.eligible()) this.#rescheduleSoon();
  }

  dispose(): void {
    this.#disposed = true;
    this.#cancel();
  }

  eligible(): boolean {
    const isAway = this.#phase === "reconnecting" || this.#phase === "syncing";
    const hasFailed = this.#phase === "failed" && this.#retryableFailure;
    const mayAct = !this.#disposed && this.#enabled && this.#hasBeenReady;
    return mayAct && this.#network !== false && (isAway || hasFailed);
  }

  #cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #rescheduleSoon(): void {
    this.#cancel();
    this.#schedule(SOON_MS);
  }

  #schedule(delay = this.#backOff()): void {
    if (!this.eligible() || this.#timer !== undefined || this.#work) return;
    // Later only after the device's clock was put back, maybe by days.
    const earliest = Math.min(SPACING_MS, this.#lastAttempt + SPACING_MS - this.#now());
    this.#timer = setTimeout(
      () => {
        this.#timer = undefined;
        this.#run();
      },
      Math.max(delay, earliest),
    );
  }

  #backOff(): number {
    const wait = Math.min(LONGEST_MS, SPACING_MS * 2 ** Math.min(4, this.#attempt));
    return wait + Math.floor(this.#random() * JITTER_MS);
  }

  #run(): void {
    if (!this.eligible() || this.#work) return;
    this.#lastAttempt = this.#now();
    this.#attempt += 1;
    const work = this.#try().finally(() => {
      this.#work = undefined;
      this.#schedule();
    });
    this.#work = work;
  }

  async #try(): Promise<void> {
    await Promise.resolve();
    // A failed attempt is answered by the next one.
    if (this.eligible()) await this.#recover().catch(() => undefined);
  }
}
