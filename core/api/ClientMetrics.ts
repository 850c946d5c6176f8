import { z } from "zod";

export const CLIENT_METRIC_KINDS = [
  "sdk-initial-sync",
  "connection-recovery",
  "history-page",
  "message-submit",
] as const;
export const CLIENT_METRIC_PLATFORMS = ["web", "android", "ios"] as const;

const MAX_SAMPLES = 32;
const FLUSH_MS = 30_000;

export const ClientMetricSchema = z
  .object({
    kind: z.enum(CLIENT_METRIC_KINDS),
    outcome: z.enum(["confirmed", "failed"]),
    durationMs: z.number().finite().min(0).max(3_600_000),
  })
  .strict();
export type ClientMetric = z.infer<typeof ClientMetricSchema>;

export const ClientMetricsBatchSchema = z
  .object({ samples: z.array(ClientMetricSchema).min(1).max(MAX_SAMPLES) })
  .strict();

export interface ClientMetricsReporter {
  /** Offers one sample; never fails. A sample that does not fit is dropped. */
  record(sample: ClientMetric): void;
  /** Stops the reporter for good. */
  dispose(): void;
}

export type ClientMetricsSink = (
  samples: readonly ClientMetric[],
  signal: AbortSignal,
) => Promise<unknown>;

/** Gathers samples and hands them over at most once every 30 seconds. A lost batch is not sent again. */
export function createClientMetricsReporter(sink: ClientMetricsSink): ClientMetricsReporter {
  return new Reporter(sink);
}

class Reporter implements ClientMetricsReporter {
  readonly #sink: ClientMetricsSink;
  #disposed = false;
  #queue: ClientMetric[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;
  #flight: AbortController | undefined;

  constructor(sink: ClientMetricsSink) {
    this.#sink = sink;
  }

  // Bound, so that callers may pass them on alone.
  record = (sample: ClientMetric): void => {
    if (this.#disposed || this.#queue.length >= MAX_SAMPLES) return;
    const parsed = ClientMetricSchema.safeParse(sample);
    if (!parsed.success) return;
    this.#queue.push(parsed.data);
    this.#schedule();
  };

  dispose = (): void => {
    this.#disposed = true;
    this.#queue = [];
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#flight?.abort();
  };

  #schedule(): void {
    if (this.#disposed || this.#timer !== undefined || this.#flight || this.#queue.length === 0)
      return;
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      void this.#flush();
    }, FLUSH_MS);
  }

  async #flush(): Promise<void> {
    if (this.#disposed || this.#flight || this.#queue.length === 0) return;
    const batch = this.#queue;
    const flight = new AbortController();
    this.#queue = [];
    this.#flight = flight;
    try {
      // A disposal in the same turn still keeps the batch from leaving.
      await Promise.resolve();
      if (!this.#disposed) await this.#sink(batch, flight.signal);
    } catch {
      // Timings are worth no retry and no report.
    }
    this.#flight = undefined;
    this.#schedule();
  }
}
