import type { PhoneClock } from "./PhoneClock";

interface Timer {
  readonly call: () => void;
  readonly everyMs: number | undefined;
  dueAt: number;
}

const FRAME_MS = 16;

/**
 * Timers as React Native has them on Android: it looks with every frame which are due, and in the background there are
 * no frames unless a task runs. A phone that sleeps has none at all.
 */
export class PhoneTimers {
  readonly #timers = new Map<number, Timer>();
  readonly #frames: ReturnType<typeof setInterval>;
  readonly #clock: PhoneClock;
  #last = 0;

  constructor(clock: PhoneClock, hasFrames: () => boolean) {
    this.#clock = clock;
    this.#frames = setInterval(() => {
      if (clock.isAwake && hasFrames()) this.#callDue();
    }, FRAME_MS);
  }

  stop(): void {
    clearInterval(this.#frames);
    this.#timers.clear();
  }

  /** What scripts call. */
  readonly globals = {
    setTimeout: (call: (...given: unknown[]) => void, ms?: number, ...given: unknown[]) =>
      this.#add(() => call(...given), ms),
    setInterval: (call: (...given: unknown[]) => void, ms?: number, ...given: unknown[]) =>
      this.#add(() => call(...given), ms, ms ?? 0),
    requestAnimationFrame: (draw: (now: number) => void) =>
      this.#add(() => draw(performance.now())),
    clearTimeout: (timer: number) => void this.#timers.delete(timer),
    clearInterval: (timer: number) => void this.#timers.delete(timer),
    cancelAnimationFrame: (timer: number) => void this.#timers.delete(timer),
  };

  #add(call: () => void, ms = 0, everyMs?: number): number {
    this.#last += 1;
    this.#timers.set(this.#last, { call, everyMs, dueAt: this.#clock.awake + Math.max(0, ms) });
    return this.#last;
  }

  #callDue(): void {
    const now = this.#clock.awake;
    const due = [...this.#timers].filter(([, { dueAt }]) => dueAt < now);
    due.sort(([, one], [, other]) => one.dueAt - other.dueAt);
    for (const [name, timer] of due) {
      // Each is a turn of its own, and may end those after it.
      setImmediate(() => {
        if (!this.#timers.has(name)) return;
        if (timer.everyMs === undefined) this.#timers.delete(name);
        timer.call();
      });
      timer.dueAt = timer.everyMs === undefined ? Number.POSITIVE_INFINITY : now + timer.everyMs;
    }
  }
}
