import { Listeners } from "../../../lib/subscribable";

const MAX_TASKS = 3;

/** How many notifications may be prepared at a time. */
export class NativeNotificationTaskBudget {
  readonly #listeners = new Listeners();
  #running = 0;
  /** Tells of every task that ends. */
  readonly subscribe = this.#listeners.subscribe;

  get available(): number {
    return MAX_TASKS - this.#running;
  }

  /** Gives the function that ends the task; none when all places are taken. */
  acquire(): (() => void) | undefined {
    if (this.available <= 0) return undefined;
    this.#running += 1;
    let isRunning = true;
    return () => {
      if (!isRunning) return;
      isRunning = false;
      this.#running -= 1;
      this.#listeners.notify();
    };
  }
}
