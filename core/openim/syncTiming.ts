/** One reading of both clocks, in milliseconds. */
export interface TimingReading {
  at: number;
  monoMs: number;
}

export type TimingRecord = TimingReading & {
  stage: string;
  sample?: number;
  batchSize?: number | undefined;
};

/** Follows numbered test messages through the client, to see where a burst spends its time. */
export interface SyncTiming {
  clock(): TimingReading;
  /** The number of a test message; undefined for any other text. */
  number(text: string): number | undefined;
  mark(
    stage: string,
    sample: number | undefined,
    reading?: TimingReading,
    batchSize?: number,
  ): void;
  state(stage: string): void;
}

const TRACE_TAG = /^velmar-sync-[0-9a-f]{8}-$/;
const MAX_MARKS = 240;
const MAX_STATES = 120;
const SAMPLE_STEP = 200;
const MAX_SAMPLE = 9000;

/** Undefined without a trace tag, which only diagnostic builds have. */
export function createSyncTiming(
  traceTag: string | undefined,
  sink: (record: TimingRecord) => void,
  monotonicOffset = 0,
): SyncTiming | undefined {
  if (traceTag === undefined || !TRACE_TAG.test(traceTag)) return undefined;
  const marked = new Set<string>();
  let states = 0;
  let lastState: string | undefined;

  const clock = () => ({
    at: Date.now(),
    monoMs: Math.round((performance.now() + monotonicOffset) * 10) / 10,
  });
  const record = (entry: TimingRecord) => {
    try {
      sink(entry);
    } catch {
      // Measuring never disturbs what is measured.
    }
  };
  return {
    clock,
    number(text) {
      const digits = text.startsWith(traceTag) ? text.slice(traceTag.length) : "";
      if (!/^[0-9]{5}$/.test(digits)) return undefined;
      const sample = Number(digits);
      const isSample = sample > 0 && sample % SAMPLE_STEP === 0 && sample <= MAX_SAMPLE;
      return sample === 1 || isSample ? sample : undefined;
    },
    mark(stage, sample, reading = clock(), batchSize) {
      const name = `${stage} ${sample}`;
      if (sample === undefined || marked.size >= MAX_MARKS || marked.has(name)) return;
      marked.add(name);
      record({ stage, sample, ...reading, batchSize });
    },
    state(stage) {
      if (states >= MAX_STATES || stage === lastState) return;
      states += 1;
      lastState = stage;
      record({ stage, ...clock() });
    },
  };
}
