/** Taken at the start, so that tests with other timers go on. */
export const soon = setImmediate;
/** Work that takes longer lets others go on in between. */
const SLICE_MS = 5;

/**
 * Everybody gets one turn in each round, however much somebody else asks for. Between two turns all is finished that
 * needs no waiting: what one of them takes back is its own.
 */
export class Turns {
  readonly #waiting = new Map<string, (() => void)[]>();

  /** Resolves when it is this one's turn. */
  next(who: string): Promise<void> {
    return new Promise((resolve) => {
      if (this.#waiting.size === 0) soon(() => this.#round());
      const own = this.#waiting.get(who);
      if (own) own.push(resolve);
      else this.#waiting.set(who, [resolve]);
    });
  }

  #round(): void {
    for (const [who, own] of this.#waiting) {
      const begin = own.shift();
      if (begin) soon(begin);
      if (own.length === 0) this.#waiting.delete(who);
    }
    if (this.#waiting.size > 0) soon(() => this.#round());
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
