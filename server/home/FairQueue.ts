/** Runs a few tasks at a time: one for each account, and the accounts take turns. */
export class FairQueue {
  readonly #width: number;
  readonly #waiting = new Map<string, (() => Promise<void>)[]>();
  readonly #running = new Set<string>();

  constructor(width: number) {
    this.#width = width;
  }

  run<Result>(who: string, task: () => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      const tasks = this.#waiting.get(who) ?? [];
      tasks.push(() => task().then(resolve, reject));
      this.#waiting.set(who, tasks);
      this.#start();
    });
  }

  #start(): void {
    for (const [who, tasks] of this.#waiting) {
      if (this.#running.size >= this.#width) return;
      if (this.#running.has(who)) continue;
      const task = tasks.shift();
      // Behind all others now.
      this.#waiting.delete(who);
      if (tasks.length > 0) this.#waiting.set(who, tasks);
      this.#running.add(who);
      void task?.().finally(() => {
        this.#running.delete(who);
        this.#start();
      });
    }
  }
}
