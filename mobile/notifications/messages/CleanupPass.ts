import { withDeadline } from "../../../core/kernel/deadline";

/** How many calls to the system, and how many passes, may be in flight on one port. */
const MAX_CALLS = 16;
const MAX_PASSES = 16;

export const CLEANUP_TIMEOUT_MS = 5000;

export function unconfirmed(): Error {
  return new Error("本机通知清理仍有未确认任务。");
}

interface PortWork {
  calls: number;
  passes: number;
  readonly waiting: Set<() => void>;
}

const works = new WeakMap<object, PortWork>();

function workOf(port: object): PortWork {
  let work = works.get(port);
  if (!work) {
    work = { calls: 0, passes: 0, waiting: new Set() };
    works.set(port, work);
  }
  return work;
}

export interface CleanupOperation {
  /** Settles when the pass has ended or its time is over. */
  readonly logical: Promise<void>;
  /** Settles when everything that the pass called has really ended, which may be much later. */
  readonly physical: Promise<void>;
}

/** Runs one pass over the notifications of a port. A system that answers no more holds a few passes, not all. */
export function cleanupOperation(
  port: object,
  body: (pass: CleanupPass) => Promise<void>,
  timeoutMs = CLEANUP_TIMEOUT_MS,
): CleanupOperation {
  const work = workOf(port);
  if (work.passes >= MAX_PASSES) {
    const refused = handled(Promise.reject(unconfirmed()));
    return { logical: refused, physical: refused };
  }
  work.passes += 1;
  let physical: Promise<void> = Promise.resolve();
  const logical = withDeadline(
    (signal) => {
      const pass = new CleanupPass(work, signal);
      const run = body(pass);
      physical = run
        .finally(() => pass.ended())
        .finally(() => {
          work.passes -= 1;
        });
      return run;
    },
    { timeoutMs },
  );
  return { logical: handled(logical), physical: handled(physical) };
}

/** Whoever waits for it gets the failure; with nobody waiting it is no error of the program. */
function handled<Result>(promise: Promise<Result>): Promise<Result> {
  promise.catch(() => undefined);
  return promise;
}

/** One way through the notifications: it ends with its deadline and with the first call that fails. */
export class CleanupPass {
  readonly #work: PortWork;
  readonly #signal: AbortSignal;
  readonly #calls = new Set<Promise<unknown>>();
  #failure: { readonly cause: unknown } | undefined;

  constructor(work: PortWork, signal: AbortSignal) {
    this.#work = work;
    this.#signal = signal;
  }

  check(): void {
    if (this.#failure) throw this.#failure.cause;
    if (this.#signal.aborted) throw unconfirmed();
  }

  /** Calls the system, once one of the port's places for calls is free. */
  async call<Result>(operation: () => Result | Promise<Result>): Promise<Result> {
    await this.#takePlace();
    const running = this.#run(operation);
    this.#calls.add(running);
    try {
      return await running;
    } catch (cause) {
      this.#failure ??= { cause };
      throw cause;
    } finally {
      this.#calls.delete(running);
      this.#work.calls -= 1;
      for (const resume of [...this.#work.waiting]) resume();
    }
  }

  async ended(): Promise<void> {
    await Promise.allSettled(this.#calls);
  }

  async #run<Result>(operation: () => Result | Promise<Result>): Promise<Result> {
    this.check();
    return operation();
  }

  async #takePlace(): Promise<void> {
    this.check();
    while (this.#work.calls >= MAX_CALLS) {
      await this.#freedPlace();
      this.check();
    }
    this.#work.calls += 1;
  }

  #freedPlace(): Promise<void> {
    const { waiting } = this.#work;
    return new Promise((resolve) => {
      const resume = () => {
        waiting.delete(resume);
        this.#signal.removeEventListener("abort", resume);
        resolve();
      };
      waiting.add(resume);
      this.#signal.addEventListener("abort", resume, { once: true });
    });
  }
}
