/** Runs tasks one after another; a failed task does not stop the ones behind it. */
export class SerialQueue {
  #tail: Promise<unknown> = Promise.resolve();
  #pending = 0;

  /** Tasks given and not finished yet, the running one included. */
  get pending(): number {
    return this.#pending;
  }

  run<T>(task: () => T | PromiseLike<T>): Promise<T> {
    this.#pending += 1;
    const result = this.#tail.then(task);
    const done = () => {
      this.#pending -= 1;
    };
    // The caller gets the failure through `result`; the queue itself only needs to know that the task ended.
    this.#tail = result.then(done, done);
    return result;
  }

  /** Resolves when every task given so far has ended. */
  async idle(): Promise<void> {
    while (this.#pending > 0) await this.#tail;
  }
}
