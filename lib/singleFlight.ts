/** Shares one running task per key: whoever asks for the key meanwhile gets the same promise. */
export class SingleFlight<Key, Value> {
  readonly #running = new Map<Key, Promise<Value>>();

  run(key: Key, task: () => Promise<Value>): Promise<Value> {
    const running = this.#running.get(key);
    if (running) return running;
    const started = task();
    this.#running.set(key, started);
    const forget = () => {
      if (this.#running.get(key) === started) this.#running.delete(key);
    };
    started.then(forget, forget);
    return started;
  }

  has(key: Key): boolean {
    return this.#running.has(key);
  }

  /** The next `run` of the key starts a new task, even while the old one still runs. */
  forget(key: Key): void {
    this.#running.delete(key);
  }

  clear(): void {
    this.#running.clear();
  }
}
