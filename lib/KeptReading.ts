import { Subscribable } from "./subscribable";

export interface Kept<Value> {
  /** What was read last. */
  readonly value: Value | undefined;
  /** Why the newest reading failed. */
  readonly failure: { readonly cause: unknown } | undefined;
  readonly busy: boolean;
}

/** Changes that come closer together than this share one reading. */
const PAUSE_MS = 300;

/**
 * One thing that is read again whenever it may have changed. What is known stays meanwhile, and when the reading
 * fails: only a newer answer takes its place.
 */
export class KeptReading<Value> {
  readonly #read: (known: Value | undefined) => Promise<Value>;
  readonly #state: Subscribable<Kept<Value>>;
  readonly getSnapshot: () => Kept<Value>;
  readonly subscribe: (listener: () => void) => () => void;
  /** Readings are counted as they begin: one that began before the answer that is shown comes too late. */
  #begun = 0;
  #shown = 0;
  #running = 0;
  #isDue = false;
  #pause: ReturnType<typeof setTimeout> | undefined;

  constructor(read: (known: Value | undefined) => Promise<Value>, first?: Value) {
    this.#read = read;
    this.#state = new Subscribable<Kept<Value>>({ value: first, failure: undefined, busy: false });
    this.getSnapshot = this.#state.getSnapshot;
    this.subscribe = this.#state.subscribe;
  }

  /** Something may have changed. Changes close together lead to one reading, and one more at the end. */
  renew(): void {
    this.#isDue = true;
    this.#readIfDue();
  }

  /** No change is waited for any more; an answer that is on its way still counts. */
  rest(): void {
    this.#isDue = false;
  }

  /** Reads at once. Resolves with the value unless the reading failed or a newer one was faster. */
  async refresh(read = this.#read): Promise<Value | undefined> {
    this.#begun += 1;
    const turn = this.#begun;
    this.#isDue = false;
    this.#running += 1;
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => {
      this.#pause = undefined;
      this.#readIfDue();
    }, PAUSE_MS);
    this.#change({ busy: true, failure: undefined });
    try {
      const value = await read(this.getSnapshot().value);
      if (turn < this.#shown) return undefined;
      this.#shown = turn;
      this.#change({ value });
      return value;
    } catch (cause) {
      if (turn === this.#begun) this.#change({ failure: { cause } });
      return undefined;
    } finally {
      this.#running -= 1;
      this.#change({ busy: this.#running > 0 });
      this.#readIfDue();
    }
  }

  #readIfDue(): void {
    if (this.#isDue && this.#running === 0 && this.#pause === undefined) void this.refresh();
  }

  #change(change: Partial<Kept<Value>>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}
