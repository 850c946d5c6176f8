export type Listener = () => void;

/** A value that can be read and followed. Both functions are bound, so that they can be handed on. */
export interface Store<Value> {
  /** The same object until the value changes. */
  readonly getSnapshot: () => Value;
  readonly subscribe: (listener: Listener) => () => void;
}

/** A set of listeners; one that is removed during a notification is not called any more. */
export class Listeners {
  readonly #listeners = new Set<{ call: Listener }>();

  get size(): number {
    return this.#listeners.size;
  }

  /** Gives the function that removes the listener. */
  subscribe = (listener: Listener): (() => void) => {
    // An entry of its own, so that the same function can listen twice.
    const entry = { call: listener };
    this.#listeners.add(entry);
    return () => {
      this.#listeners.delete(entry);
    };
  };

  notify(): void {
    for (const entry of [...this.#listeners]) {
      if (this.#listeners.has(entry)) entry.call();
    }
  }

  clear(): void {
    this.#listeners.clear();
  }
}

/** A store of one immutable value. */
export class Subscribable<T> implements Store<T> {
  readonly #listeners = new Listeners();
  #value: T;

  constructor(initial: T) {
    this.#value = initial;
  }

  getSnapshot = (): T => this.#value;

  subscribe = this.#listeners.subscribe;

  /** Publishing the very same value again tells nobody. */
  publish(next: T): void {
    if (Object.is(next, this.#value)) return;
    this.#value = next;
    this.#listeners.notify();
  }

  get observed(): boolean {
    return this.#listeners.size > 0;
  }
}
