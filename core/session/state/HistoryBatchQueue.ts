import type { HistoryPlacement } from "../../messages/history/HistoryWorker";

type Plan = HistoryPlacement | undefined;

interface Batch {
  readonly prepare: () => Plan | Promise<Plan>;
  /** Applies the batch, once, and settles its caller's wait. */
  readonly finish: (plan: Plan) => void;
}

/** Applies batches in the order of their arrival while the place of the first one is being planned. */
export class HistoryBatchQueue {
  #batches: Batch[] = [];

  /** `apply` gets the plan or undefined. The promise settles with it. */
  add(prepare: Batch["prepare"], apply: (plan: Plan) => void): Promise<void> {
    return new Promise((resolve, reject) => {
      let finished = false;
      const batch: Batch = {
        prepare,
        finish(plan) {
          if (finished) return;
          finished = true;
          try {
            apply(plan);
            resolve();
          } catch (failure) {
            reject(failure);
          }
        },
      };
      this.#batches.push(batch);
      if (this.#batches.length === 1) void this.#run(batch);
    });
  }

  /** Applies everything that waits, unplanned, before a change that does not go through the queue. */
  flush(): void {
    // Taken one by one: applying a batch tells listeners, who may flush again.
    for (let batch = this.#batches.shift(); batch; batch = this.#batches.shift()) {
      batch.finish(undefined);
    }
  }

  async #run(first: Batch): Promise<void> {
    for (let head: Batch | undefined = first; head; head = this.#batches[0]) {
      const plan = await planOrNothing(head);
      // Flushed meanwhile: it was applied then.
      if (this.#batches[0] !== head) return;
      head.finish(plan);
      if (this.#batches[0] !== head) return;
      this.#batches.shift();
    }
  }
}

async function planOrNothing(batch: Batch): Promise<Plan> {
  try {
    return await batch.prepare();
  } catch {
    // Without a plan the batch is merged the long way.
    return undefined;
  }
}
