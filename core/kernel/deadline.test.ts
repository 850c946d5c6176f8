/*
 * Runs operations that hang, fail, finish or are cancelled under `withDeadline`, and checks what
 * the caller is told, when the inner signal fires and that no timer stays behind. Fake timers move
 * only when a test advances them, so the order of advancing, renewing and aborting is the scenario
 * itself.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { withDeadline } from "./deadline";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe("withDeadline", () => {
  it("never starts an operation that was cancelled before", async () => {
    const operation = vi.fn();
    const outcome = withDeadline(operation, { signal: AbortSignal.abort(), timeoutMs: 10 });
    await expect(outcome).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
    expect(operation).not.toHaveBeenCalled();
    // An aborted signal is refused before the timer is set, so there is nothing to clear.
    expect(vi.getTimerCount()).toBe(0);
  });

  it("gives an operation that gets on its time anew, until it is over", async () => {
    let renew = () => {};
    const outcome = withDeadline(
      (_signal, begin) => {
        renew = begin;
        return new Promise(() => {});
      },
      { timeoutMs: 10 },
    ).catch(({ code }) => code);
    // Renewing at 9 ms moves the end from 10 to 19 ms. At 18 ms the timer is still pending, and
    // one more millisecond ends it.
    await vi.advanceTimersByTimeAsync(9);
    renew();
    await vi.advanceTimersByTimeAsync(9);
    expect(vi.getTimerCount()).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(await outcome).toBe("REQUEST_TIMEOUT");
    // Once the outcome is decided, renewing must not set a new timer, which nobody would clear.
    renew();
    expect(vi.getTimerCount()).toBe(0);
  });

  it("tells the operation of the timeout before the caller, and drops its late failure", async () => {
    const order: string[] = [];
    const outcome = withDeadline(
      (signal) =>
        new Promise((_, reject) => {
          // Aborting runs this listener at once, before the promise is rejected, hence the order
          // checked below.
          signal.addEventListener("abort", () => order.push("operation"));
          // Fails at 50 ms, long after the timeout at 10 ms has settled the promise, so the caller
          // never sees it.
          setTimeout(() => reject(new Error("late")), 50);
        }),
      { timeoutMs: 10 },
    ).catch((failure) => {
      order.push("caller");
      return failure;
    });
    await vi.advanceTimersByTimeAsync(60);
    expect(await outcome).toMatchObject({
      code: "REQUEST_TIMEOUT",
      message: "连接超时，结果可能尚未确定，请重试。",
    });
    expect(order).toEqual(["operation", "caller"]);
  });

  it("tells of the timeout in the caller's own words", async () => {
    const failure = new Error("own");
    const never = () => new Promise(() => undefined);
    const outcome = withDeadline(never, { timeoutMs: 10, timedOut: () => failure });
    // The expectation is attached before time moves; otherwise the rejection would come while
    // nothing handles it.
    const expected = expect(outcome).rejects.toBe(failure);
    await vi.advanceTimersByTimeAsync(10);
    await expected;
  });

  it("stops when the caller cancels", async () => {
    const caller = new AbortController();
    let inner: AbortSignal | undefined;
    const outcome = withDeadline(
      (signal) => {
        inner = signal;
        return new Promise(() => undefined);
      },
      { signal: caller.signal, timeoutMs: 10 },
    );
    caller.abort();
    await expect(outcome).rejects.toMatchObject({ code: "REQUEST_CANCELLED" });
    expect(inner?.aborted).toBe(true);
    expect(vi.getTimerCount()).toBe(0);
  });

  it("leaves the signal of a finished operation alone", async () => {
    const caller = new AbortController();
    let inner: AbortSignal | undefined;
    const result = await withDeadline(
      (signal) => {
        inner = signal;
        return "done";
      },
      { signal: caller.signal, timeoutMs: 10 },
    );
    // Finishing took the listener off the caller's signal, so this abort no longer reaches the
    // inner one.
    caller.abort();
    expect(result).toBe("done");
    expect(inner?.aborted).toBe(false);
  });

  it("passes the operation's own failure, also one of its start", async () => {
    const failure = new Error("own");
    const start = () => {
      throw failure;
    };
    // The first start throws before any promise exists, the second gives a rejected promise; both
    // must reach the caller unchanged and clear the timer.
    await expect(withDeadline(start, { timeoutMs: 10 })).rejects.toBe(failure);
    await expect(withDeadline(async () => start(), { timeoutMs: 10 })).rejects.toBe(failure);
    expect(vi.getTimerCount()).toBe(0);
  });
});
