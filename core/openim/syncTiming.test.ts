/*
 * Tests the timing trace: which tags switch it on, which numbered messages it follows, and that
 * repeats are recorded once.
 */
import { expect, it, vi } from "vitest";
import { createSyncTiming, type TimingRecord } from "./syncTiming";

const tag = "velmar-sync-0123abcd-";

it("exists only in a build with a trace tag", () => {
  for (const other of [undefined, "", "velmar-sync-", `${tag}x`]) {
    expect(createSyncTiming(other, vi.fn())).toBeUndefined();
  }
});

it("follows every two hundredth test message, once at each stage", () => {
  const records: TimingRecord[] = [];
  const timing = createSyncTiming(tag, (record) => records.push(record));
  // Of these, 1 and 400 are followed. 300 is no sample, 09200 is not followed either, and "400"
  // lacks the five digits.
  const numbers = ["00001", "00300", "00400", "09200", "400"].map((digits) =>
    timing?.number(tag + digits),
  );
  expect(numbers).toEqual([1, undefined, 400, undefined, undefined]);
  // The list runs twice and holds undefined entries, yet only two records may result.
  for (const sample of [...numbers, ...numbers]) timing?.mark("sdk-live", sample);
  for (const state of ["connecting", "connecting", "connected"]) timing?.state(state);
  expect(records.map(({ stage, sample }) => [stage, sample])).toEqual([
    ["sdk-live", 1],
    ["sdk-live", 400],
    ["connecting", undefined],
    ["connected", undefined],
  ]);
});
