import { CoreError } from "../../kernel/CoreError";

export const MAX_CONVERSATION_RESOLVER_READS = 2;
/** As many as one folder may name: opening a whole folder fits. */
export const MAX_CONVERSATION_RESOLVER_QUEUE = 200;

interface Job {
  readonly isCurrent: () => boolean;
  readonly start: () => Promise<void>;
  readonly fail: (failure: unknown) => void;
}

export interface QueuedRead<Result> {
  readonly result: Promise<Result>;
  /** Takes the read out while it still waits; a running one goes on. */
  readonly cancelQueued: () => void;
}

/** Runs two reads at a time, in order, and drops those that nobody waits for any more. */
export class ConversationReadQueue {
  #waiting: Job[] = [];
  #running = 0;

  enqueue<Result>(read: () => Promise<Result>, isCurrent: () => boolean): QueuedRead<Result> {
    if (this.#waiting.length >= MAX_CONVERSATION_RESOLVER_QUEUE) {
      const full = new CoreError(
        "IM_NOT_READY",
        "会话资料查询队列已满，请等待当前查询结束后重试。",
      );
      return { result: Promise.reject(full), cancelQueued: () => {} };
    }
    let job!: Job;
    const result = new Promise<Result>((resolve, reject) => {
      const start = async () => {
        await null;
        if (!isCurrent()) throw cancelled();
        resolve(await read());
      };
      job = { isCurrent, fail: reject, start: () => start().catch(reject) };
    });
    this.#waiting.push(job);
    this.#pump();
    const cancelQueued = () => {
      if (!this.#waiting.includes(job)) return;
      this.#waiting = this.#waiting.filter((other) => other !== job);
      job.fail(cancelled());
    };
    return { result, cancelQueued };
  }

  cancelQueued(): void {
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const job of waiting) job.fail(cancelled());
  }

  #pump(): void {
    while (this.#running < MAX_CONVERSATION_RESOLVER_READS) {
      const job = this.#waiting.shift();
      if (!job) return;
      if (!isWanted(job)) continue;
      this.#running += 1;
      void job.start().then(() => {
        this.#running -= 1;
        this.#pump();
      });
    }
  }
}

function isWanted(job: Job): boolean {
  try {
    if (job.isCurrent()) return true;
    job.fail(cancelled());
  } catch (failure) {
    job.fail(failure);
  }
  return false;
}

function cancelled(): CoreError {
  return new CoreError("REQUEST_CANCELLED", "会话资料查询已取消。");
}
