/** Taken at the start, so that tests with other timers go on. */
export const soon = setImmediate;
/** Work that takes longer lets others go on in between. */
const SLICE_MS = 5;

/** Who took less than this more than others is as good as they are. */
const FAIR_MS = 100;
/** Then all are counted anew: whoever used the server before would otherwise wait for newcomers without end. */
const COUNTED_MS = 2000;

/**
 * One turn at a time, and the next one for whoever has held up the others least, however much somebody else asks for.
 * Between two turns all is finished that needs no waiting: what one of them takes back is its own.
 */
export class Turns {
  /** Whoever had a turn and wants more is last. */
  readonly #waiting = new Map<string, (() => void)[]>();
  /** How long the turns of each took lately. */
  readonly #taken = new Map<string, number>();
  #countedSince = Number.NEGATIVE_INFINITY;
  #isRunning = false;

  /** Resolves when it is this one's turn. */
  next(who: string): Promise<void> {
    return new Promise((resolve) => {
      const own = this.#waiting.get(who);
      if (own) own.push(resolve);
      else this.#waiting.set(who, [resolve]);
      if (!this.#isRunning) this.#listen(1);
      this.#isRunning = true;
    });
  }

  /** Node takes one new connection at a time: the longer the last turns were, the more of them come in now. */
  #listen(times: number): void {
    if (times < 1) this.#run(performance.now());
    else soon(() => this.#listen(times - 1));
  }

  #run(since: number): void {
    const who = this.#lightest();
    if (who === undefined) {
      this.#isRunning = false;
      this.#countedSince = Number.NEGATIVE_INFINITY;
      return;
    }
    const began = performance.now();
    if (began - this.#countedSince > COUNTED_MS) {
      this.#taken.clear();
      this.#countedSince = began;
    }
    this.#begin(who);
    const goOn = () => {
      const now = performance.now();
      this.#taken.set(who, this.#takenBy(who) + now - began);
      if (now - since < SLICE_MS) this.#run(since);
      else this.#listen(now - since);
    };
    // All that it does at once is over then.
    queueMicrotask(() => process.nextTick(goOn));
  }

  #begin(who: string): void {
    const [begin, ...more] = this.#waiting.get(who) ?? [];
    this.#waiting.delete(who);
    if (more.length > 0) this.#waiting.set(who, more);
    begin?.();
  }

  #lightest(): string | undefined {
    let lightest: string | undefined;
    let least = Number.POSITIVE_INFINITY;
    for (const who of this.#waiting.keys()) {
      const weight = Math.floor(this.#takenBy(who) / FAIR_MS);
      if (weight < least) [lightest, least] = [who, weight];
    }
    return lightest;
  }

  #takenBy(who: string): number {
    return this.#taken.get(who) ?? 0;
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
