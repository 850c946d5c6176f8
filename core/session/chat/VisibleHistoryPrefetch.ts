/**
 * Waits until the visible chats have stayed the same for 180 ms, then prepares them in list order,
 * with one timer or one run at a time. `#schedule` and `#run` call each other until no visible id
 * is left untried, so the same pause also separates two chats.
 */
const MAX_VISIBLE = 8;
const SETTLE_MS = 180;

/** Prepares the history of the chats on screen, one at a time, each once while it stays visible. */
export class VisibleHistoryPrefetch {
  readonly #prepare: (conversationId: string) => Promise<unknown>;
  readonly #attempted = new Set<string>();
  #ids: readonly string[] = [];
  #running = false;
  #disposed = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(prepare: (conversationId: string) => Promise<unknown>) {
    this.#prepare = prepare;
  }

  setVisible(conversationIds: readonly string[]): void {
    if (this.#disposed) return;
    // Duplicates go before the cut, so they do not use up the eight places.
    const ids = [...new Set(conversationIds)].slice(0, MAX_VISIBLE);
    if (ids.length === this.#ids.length && ids.every((id, index) => id === this.#ids[index]))
      return;
    this.#ids = ids;
    // A chat that left the screen is forgotten and will be prepared again when it returns.
    for (const id of this.#attempted) {
      if (!ids.includes(id)) this.#attempted.delete(id);
    }
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#schedule();
  }

  dispose(): void {
    // Has to come before the flag, which turns `setVisible` into a no-op and would leave the timer
    // running.
    this.setVisible([]);
    this.#disposed = true;
  }

  #next(): string | undefined {
    return this.#ids.find((id) => !this.#attempted.has(id));
  }

  #schedule(): void {
    if (this.#disposed || this.#running || this.#timer || this.#next() === undefined) return;
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      void this.#run();
    }, SETTLE_MS);
  }

  async #run(): Promise<void> {
    const id = this.#next();
    if (this.#disposed || this.#running || id === undefined) return;
    this.#attempted.add(id);
    this.#running = true;
    try {
      await this.#prepare(id);
    } catch {
      // Opening the chat reads it again and shows what is wrong.
    }
    this.#running = false;
    this.#schedule();
  }
}
