/** Runs tasks, a few at a time in all and for each account. The accounts take turns. */
export class FairQueue {
  readonly #width: number;
  readonly #widthEach: number;
  readonly #waiting = new Map<string, (() => Promise<void>)[]>();
  readonly #running = new Map<string, number>();

  constructor({ width = Number.POSITIVE_INFINITY, each }: { width?: number; each: number }) {
    this.#width = width;
    this.#widthEach = each;
  }

  run<Result>(who: string, task: () => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      const tasks = this.#waiting.get(who) ?? [];
      tasks.push(() => task().then(resolve, reject));
      this.#waiting.set(who, tasks);
      this.#start();
    });
  }

  /** How many of its tasks have not begun. */
  waiting(who: string): number {
    return this.#waiting.get(who)?.length ?? 0;
  }

  #start(): void {
    for (const [who, tasks] of this.#waiting) {
      const running = [...this.#running.values()].reduce((sum, count) => sum + count, 0);
      if (running >= this.#width) return;
      const own = this.#running.get(who) ?? 0;
      const task = own < this.#widthEach ? tasks.shift() : undefined;
      if (!task) continue;
      // Behind all others now.
      this.#waiting.delete(who);
      if (tasks.length > 0) this.#waiting.set(who, tasks);
      this.#running.set(who, own + 1);
      void task().finally(() => this.#end(who));
    }
  }

  #end(who: string): void {
    const left = (this.#running.get(who) ?? 1) - 1;
    if (left > 0) this.#running.set(who, left);
    else this.#running.delete(who);
    this.#start();
  }
}
