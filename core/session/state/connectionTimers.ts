/*
 * Turns connection events and clock readings into frozen timing records, in two independent
 * timers. The first runs once, from waiting through measuring to a completed or unmeasurable end
 * that later events can't change. The second can run repeatedly and pairs a start with a later,
 * higher revision. Both read the clock through one checked helper, so a missing, failing or
 * nonsensical clock yields a reason instead of a wrong duration.
 */
import type { ConnectionTiming, UnmeasurableReason } from "./connectionTiming";

const WAITING: ConnectionTiming = Object.freeze({ status: "waiting" });

/** Measures the first synchronisation after a login. */
export class SdkInitialSyncTimer {
  readonly #now: (() => number) | undefined;
  #connected = false;
  #startedAt: number | undefined;
  #timing = WAITING;

  constructor(now: (() => number) | undefined) {
    this.#now = now;
    if (!now) this.#giveUp("clock-unavailable");
  }

  get snapshot(): ConnectionTiming {
    return this.#timing;
  }

  observe(event: string): void {
    // Both end states are final, so a reconnect or a second synchronisation can't overwrite the
    // first result.
    if (this.#timing.status === "completed" || this.#timing.status === "unmeasurable") return;
    switch (event) {
      case "connected":
        if (this.#connected) this.#giveUp("ambiguous-events");
        else this.#connected = true;
        return;
      case "connecting":
        // Connecting before the first "connected" is the normal opening and changes nothing; after
        // it, the connection was lost.
        if (this.#connected) this.#giveUp("connection-interrupted");
        return;
      case "disconnected":
        this.#giveUp("connection-interrupted");
        return;
      case "sync-failed":
        this.#giveUp("sync-failed");
        return;
      case "sync-started":
        this.#start();
        return;
      case "sync-completed":
        this.#complete();
        return;
    }
  }

  #start(): void {
    // A start before "connected", or a second start while measuring, leaves no single interval to
    // measure.
    if (!this.#connected || this.#timing.status !== "waiting") {
      this.#giveUp("ambiguous-events");
      return;
    }
    const reading = readClock(this.#now);
    if (reading === undefined) {
      this.#giveUp("clock-invalid");
      return;
    }
    this.#startedAt = reading;
    this.#timing = Object.freeze({ status: "measuring" });
  }

  #complete(): void {
    const startedAt = this.#startedAt;
    if (!this.#connected || this.#timing.status !== "measuring" || startedAt === undefined) {
      this.#giveUp("ambiguous-events");
      return;
    }
    const reading = readClock(this.#now);
    // Equal readings are valid and give 0 ms; a clock that ran backwards is refused. Started at
    // 1200 and completed at 1950 gives 750.
    if (reading === undefined || reading < startedAt) {
      this.#giveUp("clock-invalid");
      return;
    }
    this.#timing = completed(reading - startedAt);
  }

  #giveUp(reason: UnmeasurableReason): void {
    this.#startedAt = undefined;
    this.#timing = unmeasurable(reason);
  }
}

/** Measures each way back to "ready" after it was lost; shows the latest one. */
export class SessionRecoveryTimer {
  readonly #now: (() => number) | undefined;
  #attempt: { revision: number; startedAt: number | undefined } | undefined;
  #timing = WAITING;

  constructor(now: (() => number) | undefined) {
    this.#now = now;
  }

  get snapshot(): ConnectionTiming {
    return this.#timing;
  }

  start(revision: number): void {
    // A repeated start keeps the earliest reading, so the duration covers the whole outage.
    if (this.#attempt) return;
    const startedAt = this.#read();
    // The attempt is kept even without a reading, so that `complete` can close it and the next
    // start measures afresh.
    this.#attempt = { revision, startedAt };
    if (startedAt !== undefined) this.#timing = Object.freeze({ status: "measuring" });
  }

  complete(revision: number): void {
    const attempt = this.#attempt;
    // Only a higher revision ends the attempt: after `start(4)`, `complete(4)` is ignored and
    // `complete(5)` counts.
    if (!attempt || revision <= attempt.revision) return;
    this.#attempt = undefined;
    if (attempt.startedAt === undefined) return;
    const reading = this.#read();
    if (reading === undefined) return;
    this.#timing =
      reading < attempt.startedAt
        ? unmeasurable("clock-invalid")
        : completed(reading - attempt.startedAt);
  }

  #read(): number | undefined {
    const reading = readClock(this.#now);
    if (reading === undefined) {
      this.#timing = unmeasurable(this.#now ? "clock-invalid" : "clock-unavailable");
    }
    return reading;
  }
}

function readClock(now: (() => number) | undefined): number | undefined {
  try {
    const reading = now?.();
    // Rejects NaN, infinities, negative values and numbers too large to subtract exactly.
    const usable =
      typeof reading === "number" &&
      Number.isFinite(reading) &&
      reading >= 0 &&
      reading <= Number.MAX_SAFE_INTEGER;
    return usable ? reading : undefined;
  } catch {
    // A clock that fails is told apart by its missing reading.
    return undefined;
  }
}

function completed(durationMs: number): ConnectionTiming {
  return Object.freeze({ status: "completed", durationMs });
}

function unmeasurable(reason: UnmeasurableReason): ConnectionTiming {
  return Object.freeze({ status: "unmeasurable", reason });
}
