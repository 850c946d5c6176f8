export type HistoryRecoveryTiming<Completion = string> =
  | { readonly status: "measuring" }
  | { readonly status: "completed"; readonly durationMs: number; readonly completion: Completion }
  | { readonly status: "not-measurable"; readonly reason: NotMeasurableReason };

type NotMeasurableReason =
  "no-confirmed-boundary" | "start-not-observed" | "clock-unavailable" | "clock-invalid";

/** Names one measurement. */
export type HistoryRecoveryToken = object;

/** Measures how long a chat needs to catch up on the messages it missed. */
export class HistoryRecoveryTimer<Completion = string> {
  readonly #now: (() => number) | undefined;
  /** Moves whenever a running measurement loses its meaning, also from inside the clock. */
  #revision = 0;
  #startedAt: number | undefined;
  #token: HistoryRecoveryToken | undefined;
  #timing: HistoryRecoveryTiming<Completion> | undefined;

  constructor(now: (() => number) | undefined) {
    this.#now = now;
  }

  get snapshot(): HistoryRecoveryTiming<Completion> | undefined {
    return this.#timing;
  }

  begin(start: {
    hasConfirmedBoundary: boolean;
    startsAtLatest: boolean;
  }): HistoryRecoveryToken | undefined {
    this.invalidate();
    if (!start.hasConfirmedBoundary) return this.#giveUp("no-confirmed-boundary");
    if (!start.startsAtLatest) return this.#giveUp("start-not-observed");
    if (!this.#now) return this.#giveUp("clock-unavailable");
    const revision = this.#revision;
    const reading = this.#read(this.#now);
    if (reading === undefined || this.#revision !== revision) return undefined;
    this.#startedAt = reading;
    this.#token = {};
    this.#timing = Object.freeze({ status: "measuring" });
    return this.#token;
  }

  complete(token: HistoryRecoveryToken | undefined, completion: Completion): void {
    const startedAt = this.#startedAt;
    if (!token || token !== this.#token || startedAt === undefined || !this.#now) return;
    const revision = this.#revision;
    const reading = this.#read(this.#now);
    if (reading === undefined || this.#revision !== revision || this.#token !== token) return;
    if (reading < startedAt) {
      this.#giveUp("clock-invalid");
      return;
    }
    this.#startedAt = undefined;
    this.#token = undefined;
    this.#timing = Object.freeze({
      status: "completed",
      durationMs: reading - startedAt,
      completion,
    });
  }

  invalidate(): void {
    this.#revision += 1;
    this.#startedAt = undefined;
    this.#token = undefined;
    this.#timing = undefined;
  }

  #read(now: () => number): number | undefined {
    const revision = this.#revision;
    let reading = Number.NaN;
    try {
      reading = now();
    } catch {
      // Told apart by the missing reading below.
    }
    if (this.#revision !== revision) return undefined;
    if (Number.isFinite(reading) && reading >= 0 && reading <= Number.MAX_SAFE_INTEGER) {
      return reading;
    }
    return this.#giveUp("clock-invalid");
  }

  #giveUp(reason: NotMeasurableReason): undefined {
    this.invalidate();
    this.#timing = Object.freeze({ status: "not-measurable", reason });
    return undefined;
  }
}
