import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type ClientMetric, createClientMetricsReporter } from "./ClientMetrics";

const sample = (durationMs: number): ClientMetric => ({
  kind: "history-page",
  outcome: "confirmed",
  durationMs,
});

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe("client timings", () => {
  it("leave in one batch of at most 32", async () => {
    const sink = vi.fn(async () => undefined);
    const reporter = createClientMetricsReporter(sink);
    for (let index = 0; index < 40; index += 1) reporter.record(sample(index));
    await vi.advanceTimersByTimeAsync(29_999);
    expect(sink).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(sink.mock.calls).toEqual([
      [Array.from({ length: 32 }, (_, index) => sample(index)), expect.anything()],
    ]);
  });

  it("drop what is no timing", async () => {
    const sink = vi.fn(async () => undefined);
    const reporter = createClientMetricsReporter(sink);
    reporter.record(sample(3_600_000.5));
    reporter.record(sample(Number.POSITIVE_INFINITY));
    reporter.record({ ...sample(1), chat: "secret" } as ClientMetric);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(sink).not.toHaveBeenCalled();
  });

  it("wait for a slow or failing call and never travel twice", async () => {
    const sink = vi.fn(
      () => new Promise((_, reject) => setTimeout(() => reject(new Error("offline")), 40_000)),
    );
    const reporter = createClientMetricsReporter(sink);
    reporter.record(sample(1));
    await vi.advanceTimersByTimeAsync(30_000);
    reporter.record(sample(2));
    await vi.advanceTimersByTimeAsync(69_999);
    expect(sink).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(1);
    expect(sink).toHaveBeenLastCalledWith([sample(2)], expect.anything());
  });

  it("end with the reporter", async () => {
    const sink = vi.fn(
      (_: readonly ClientMetric[], __: AbortSignal) => new Promise(() => undefined),
    );
    const waiting = createClientMetricsReporter(sink);
    waiting.record(sample(1));
    waiting.dispose();
    waiting.record(sample(2));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(sink).not.toHaveBeenCalled();

    const sending = createClientMetricsReporter(sink);
    sending.record(sample(1));
    await vi.advanceTimersByTimeAsync(30_000);
    sending.dispose();
    expect(sink.mock.calls[0]?.[1].aborted).toBe(true);
  });
});
