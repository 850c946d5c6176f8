import { CoreError } from "./CoreError";

export interface DeadlineOptions {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs: number;
  /** What the caller is told when the time is over, in place of the general text. */
  readonly timedOut?: () => Error;
}

/**
 * Runs an operation under the caller's signal and a deadline. The operation gets a signal of its own that
 * fires before the caller learns of the cancellation or timeout. A timeout says that the outcome is unknown,
 * not that the operation failed. `renew` lets the time begin anew, for an operation that gets on.
 */
export function withDeadline<T>(
  operation: (signal: AbortSignal, renew: () => void) => T | PromiseLike<T>,
  { signal, timeoutMs, timedOut = outcomeUnknown }: DeadlineOptions,
): Promise<T> {
  const inner = new AbortController();
  if (signal?.aborted) {
    inner.abort();
    return Promise.reject(cancelled());
  }
  return new Promise<T>((resolve, reject) => {
    const cleanUp = () => {
      clearTimeout(timer);
      timer = undefined;
      signal?.removeEventListener("abort", cancel);
    };
    const stop = (failure: Error) => {
      cleanUp();
      inner.abort();
      reject(failure);
    };
    const cancel = () => stop(cancelled());
    const start = () => setTimeout(() => stop(timedOut()), timeoutMs);
    let timer: ReturnType<typeof start> | undefined = start();
    const renew = () => {
      if (timer === undefined) return;
      clearTimeout(timer);
      timer = start();
    };
    signal?.addEventListener("abort", cancel);
    // A result that comes after the decision is dropped: the promise settles once.
    const finish = (settle: () => void) => {
      cleanUp();
      settle();
    };
    try {
      Promise.resolve(operation(inner.signal, renew)).then(
        (result) => finish(() => resolve(result)),
        (failure: unknown) => finish(() => reject(failure)),
      );
    } catch (failure) {
      finish(() => reject(failure));
    }
  });
}

function outcomeUnknown(): CoreError {
  return new CoreError("REQUEST_TIMEOUT", "连接超时，结果可能尚未确定，请重试。");
}

function cancelled(): CoreError {
  return new CoreError("REQUEST_CANCELLED", "操作已取消。");
}
