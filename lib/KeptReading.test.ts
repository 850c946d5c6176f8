import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { KeptReading } from "./KeptReading";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Each reading answers with its number after its time, 10 ms when none is given. */
function answering(...times: readonly (number | "fails")[]) {
  let count = 0;
  const read = async () => {
    count += 1;
    const own = count;
    const time = times[own - 1] ?? 10;
    if (time === "fails") throw new Error("no line");
    await new Promise((answered) => setTimeout(answered, time));
    return own;
  };
  return { reading: new KeptReading(read, 0), begun: () => count };
}

test("a burst of changes leads to one reading at once and one at the end", async () => {
  const { reading, begun } = answering();
  for (let revision = 1; revision <= 200; revision += 1) {
    reading.renew(`${revision}`);
    expect(begun()).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
  }
  await vi.runAllTimersAsync();
  expect(begun()).toBe(2);
  expect(reading.getSnapshot()).toEqual({ value: 2, failure: undefined, busy: false });
});

test("what is known stays until a newer answer comes, whatever fails or comes late", async () => {
  const { reading } = answering("fails", 900, 100);
  await expect(reading.refresh()).resolves.toBeUndefined();
  expect(reading.getSnapshot()).toMatchObject({ value: 0, failure: { cause: expect.any(Error) } });

  const late = reading.refresh();
  const fast = reading.refresh();
  await vi.advanceTimersByTimeAsync(500);
  await expect(fast).resolves.toBe(3);
  expect(reading.getSnapshot()).toMatchObject({ value: 3, busy: true, failure: undefined });
  await vi.advanceTimersByTimeAsync(500);
  await expect(late).resolves.toBe(3);
  expect(reading.getSnapshot()).toMatchObject({ value: 3, busy: false });
});

test("coming back reads only what has changed meanwhile, or has failed", async () => {
  const { reading, begun } = answering(2000, 10, "fails");
  const visit = async (revision: string) => {
    reading.renew(revision);
    await vi.advanceTimersByTimeAsync(1000);
    reading.rest();
    await vi.runAllTimersAsync();
    return begun();
  };
  // The second change came while the first reading still ran, and the page was left before it ended.
  reading.renew("a");
  expect(await visit("b")).toBe(1);
  expect(await visit("b")).toBe(2);
  expect(await visit("b")).toBe(2);
  expect(await visit("c")).toBe(3);
  expect(await visit("c")).toBe(4);
  expect(reading.getSnapshot()).toMatchObject({ value: 4, failure: undefined });
});
