import { Subscribable } from "./subscribable";

export interface Kept<Value> {
  /** What was read last. */
  readonly value: Value | undefined;
  /** Why the newest reading failed. */
  readonly failure: { readonly cause: unknown } | undefined;
  readonly busy: boolean;
}

/** Is told what is known, also while it reads. */
type Read<Value> = (known: () => Value | undefined) => Promise<Value>;

/** Changes that come closer together than this share one reading. */
const PAUSE_MS = 300;

/**
 * One thing that is read again whenever it may have changed. What is known stays meanwhile, and when the reading
 * fails: only a newer answer takes its place.
 */
export class KeptReading<Value> {
  readonly #read: Read<Value>;
  readonly #state: Subscribable<Kept<Value>>;
  readonly getSnapshot: () => Kept<Value>;
  readonly subscribe: (listener: () => void) => () => void;
  /** Readings are counted as they begin: one that began before the answer that is shown comes too late. */
  #begun = 0;
  #shown = 0;
  #running = 0;
  #pause: ReturnType<typeof setTimeout> | undefined;
  /** The newest revision that was heard of, the one that was last asked for, and the one that the value is of. */
  #revision: string | undefined;
  #askedFor: string | undefined;
  #readFor: string | undefined;
  #isResting = true;

  constructor(read: Read<Value>, first?: Value) {
    this.#read = read;
    this.#state = new Subscribable<Kept<Value>>({ value: first, failure: undefined, busy: false });
    this.getSnapshot = this.#state.getSnapshot;
    this.subscribe = this.#state.subscribe;
  }

  /**
   * Reads what has another revision than before. Revisions that follow each other closely lead to one reading, and one
   * more at the end. What has failed is tried again after a rest.
   */
  renew(revision: string): void {
    if (this.#isResting && this.getSnapshot().failure) this.#askedFor = undefined;
    this.#isResting = false;
    this.#revision = revision;
    this.#readIfDue();
  }

  /** Nothing more is read by itself; an answer that is on its way still counts. */
  rest(): void {
    this.#isResting = true;
  }

  /** Whether the value was read for this revision. */
  isOf(revision: string): boolean {
    return revision === this.#readFor;
  }

  /** Reads at once. Resolves with the newest value; undefined when it could not be read. */
  async refresh(read = this.#read): Promise<Value | undefined> {
    this.#begun += 1;
    const turn = this.#begun;
    const revision = this.#revision;
    this.#askedFor = revision;
    this.#running += 1;
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => {
      this.#pause = undefined;
      this.#readIfDue();
    }, PAUSE_MS);
    this.#change({ busy: true, failure: undefined });
    try {
      const value = await read(() => this.getSnapshot().value);
      if (turn > this.#shown) {
        this.#shown = turn;
        this.#readFor = revision;
        this.#change({ value });
      }
    } catch (cause) {
      if (turn === this.#begun) this.#change({ failure: { cause } });
      if (turn > this.#shown) return undefined;
    } finally {
      this.#running -= 1;
      this.#change({ busy: this.#running > 0 });
      this.#readIfDue();
    }
    return this.getSnapshot().value;
  }

  /** For what is known without reading all anew. */
  amend(change: (value: Value) => Value): void {
    const { value } = this.getSnapshot();
    if (value !== undefined) this.#change({ value: change(value) });
  }

  #readIfDue(): void {
    const isDue = !this.#isResting && this.#revision !== this.#askedFor;
    if (isDue && this.#running === 0 && this.#pause === undefined) void this.refresh();
  }

  #change(change: Partial<Kept<Value>>): void {
    this.#state.publish({ ...this.getSnapshot(), ...change });
  }
}
