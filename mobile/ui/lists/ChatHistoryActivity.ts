import { Listeners } from "../../../lib/subscribable";

/** Counts the chats whose history is being prepared. */
export class ChatHistoryActivity {
  pending = 0;
  readonly #listeners = new Listeners();
  readonly subscribe = this.#listeners.subscribe;

  readonly isBusy = (): boolean => this.pending > 0;

  async track<Argument>(
    load: (argument: Argument) => Promise<unknown>,
    argument: Argument,
  ): Promise<void> {
    this.#count(1);
    try {
      await load(argument);
    } finally {
      this.#count(-1);
    }
  }

  #count(change: 1 | -1): void {
    const wasBusy = this.isBusy();
    this.pending += change;
    // A moment later: most chats turn out to be prepared already, and nobody has to hear of these.
    if (this.isBusy() !== wasBusy) setTimeout(() => this.#listeners.notify());
  }
}
