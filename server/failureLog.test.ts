import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { logFailure } from "./failureLog";

let lines: unknown[][];
beforeEach(() => {
  lines = [];
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation((...values) => void lines.push(values));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("what fails again and again is told of in full, then once a minute, until it has ended", () => {
  const full = () => Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
  const first = full();
  logFailure(first, "Not kept:");
  for (let count = 0; count < 5000; count += 1) logFailure(full());
  logFailure(new Error("another"));
  expect(lines).toEqual([["Not kept:", first], [new Error("another")]]);
  lines.length = 0;
  vi.advanceTimersByTime(60_000);
  expect(lines).toEqual([["5000 more times in the last minute: Error: no space left on device"]]);
  vi.advanceTimersByTime(600_000);
  expect(lines).toHaveLength(1);
  logFailure(first);
  expect(lines.at(-1)).toEqual([first]);
});

test("a damaged data file is told of once, in words for its keeper", () => {
  const damage = Object.assign(new Error("malformed"), { code: "SQLITE_CORRUPT" });
  for (const error of [damage, new SyntaxError("Unexpected token"), damage]) logFailure(error);
  vi.advanceTimersByTime(600_000);
  logFailure(damage);
  expect(lines).toEqual([[expect.stringMatching(/^The data file is damaged/)]]);
});
