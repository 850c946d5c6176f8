/** Taken at the start, so that tests with other timers go on. */
export const soon = setImmediate;
/** Work that takes longer lets others go on in between. */
const SLICE_MS = 5;

/** Whoever has taken so much more time than others lets them go first. */
const MUCH_MS = 100;
const MOST_LOOKS = 100;

/**
 * Everybody gets one turn in each round, however much somebody else asks for. Between two turns all is finished that
 * needs no waiting: what one of them takes back is its own. Rounds are short, so that newcomers are heard in between:
 * those who had no turn are first in the next.
 */
export class Turns {
  readonly #waiting = new Map<string, (() => void)[]>();
  /** How long the turns of each took, since nobody waited. */
  readonly #taken = new Map<string, number>();
  #isRunning = false;

  /** Resolves when it is this one's turn. */
  next(who: string): Promise<void> {
    return new Promise((resolve) => {
      const own = this.#waiting.get(who);
      if (own) own.push(resolve);
      else this.#waiting.set(who, [resolve]);
      if (!this.#isRunning) soon(() => this.#round());
      this.#isRunning = true;
    });
  }

  #round(): void {
    let began = 0;
    soon(() => {
      began = performance.now();
    });
    for (const who of this.#lightestFirst()) {
      let from = 0;
      soon(() => {
        from = performance.now();
        if (from - began < SLICE_MS) this.#begin(who);
      });
      // All that it does at once is over then.
      soon(() => this.#taken.set(who, this.#takenBy(who) + performance.now() - from));
    }
    soon(() => this.#listen(Math.min(MOST_LOOKS, (performance.now() - began) / SLICE_MS)));
  }

  /** Node takes one new connection at a time: the longer a round was, the more of them come in before the next. */
  #listen(times: number): void {
    if (times >= 1) {
      soon(() => this.#listen(times - 1));
      return;
    }
    this.#isRunning = this.#waiting.size > 0;
    if (this.#isRunning) this.#round();
    else this.#taken.clear();
  }

  #lightestFirst(): string[] {
    const weight = (who: string) => Math.floor(this.#takenBy(who) / MUCH_MS);
    return [...this.#waiting.keys()].sort((a, b) => weight(a) - weight(b));
  }

  #takenBy(who: string): number {
    return this.#taken.get(who) ?? 0;
  }

  /** Whoever wants more is behind all others now. */
  #begin(who: string): void {
    const own = this.#waiting.get(who) ?? [];
    this.#waiting.delete(who);
    own.shift()?.();
    if (own.length > 0) this.#waiting.set(who, own);
  }
}

/** To be awaited between the steps of long work: waits only when a slice of time is used up. */
export function slicedWork(): () => Promise<void> | undefined {
  let began = performance.now();
  return () => {
    if (performance.now() - began < SLICE_MS) return undefined;
    return new Promise<void>((resolve) => soon(resolve)).then(() => {
      began = performance.now();
    });
  };
}
