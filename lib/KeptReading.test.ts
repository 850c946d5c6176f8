import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { KeptReading } from "./KeptReading";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Answers with the number of the reading; "fail" in place of a time has it fail at once. */
function slowly(...times: readonly (number | "fail")[]) {
  let count = 0;
  const read = async () => {
    count += 1;
    const own = count;
    const time = times[own - 1] ?? 10;
    if (time === "fail") throw new Error("no line");
    await new Promise((answered) => setTimeout(answered, time));
    return own;
  };
  return { reading: new KeptReading(read, 0), begun: () => count };
}

test("a burst of changes leads to one reading at once and one at the end", async () => {
  const { reading, begun } = slowly();
  for (let change = 0; change < 200; change += 1) {
    reading.renew();
    if (change === 0) expect(begun()).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
  }
  await vi.runAllTimersAsync();
  expect(begun()).toBe(2);
  expect(reading.getSnapshot()).toEqual({ value: 2, failure: undefined, busy: false });
});

test("what is known stays until a newer answer comes, whatever fails or comes late", async () => {
  const { reading } = slowly("fail", 900, 100);
  const value = () => reading.getSnapshot().value;
  await reading.refresh();
  expect(reading.getSnapshot()).toMatchObject({ value: 0, failure: { cause: expect.any(Error) } });

  const late = reading.refresh();
  const fast = reading.refresh();
  await vi.advanceTimersByTimeAsync(500);
  await expect(fast).resolves.toBe(3);
  expect(reading.getSnapshot()).toMatchObject({ value: 3, busy: true });
  await vi.advanceTimersByTimeAsync(500);
  await expect(late).resolves.toBeUndefined();
  expect(value()).toBe(3);
});

test("a change during a long reading is read after it, unless nobody waits for it any more", async () => {
  const { reading, begun } = slowly(2000, 2000);
  reading.renew();
  reading.renew();
  await vi.advanceTimersByTimeAsync(2000);
  expect(begun()).toBe(2);
  reading.renew();
  reading.rest();
  await vi.runAllTimersAsync();
  expect(begun()).toBe(2);
  expect(reading.getSnapshot().value).toBe(2);
});
