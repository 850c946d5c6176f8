import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DEFAULT_NOTICE_MS, scheduleFeedbackDismissal } from "./feedbackDismissal";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const answer = (value: number, after: number) => () =>
  new Promise<number>((resolve) => setTimeout(resolve, after, value));

it.each([
  ["nothing asked", undefined, 2000],
  ["more time asked", answer(10_000, 300), 10_000],
  ["less time asked", answer(1500, 300), 2000],
  ["a late answer", answer(10_000, 2500), 2000],
  ["an endless answer", answer(Number.POSITIVE_INFINITY, 300), 2000],
  ["a failing question", () => Promise.reject(new Error("no answer")), 2000],
])("lets a notice go after its time: %s", async (_, question, expected) => {
  const startedAt = Date.now();
  const expiries: number[] = [];
  scheduleFeedbackDismissal(
    DEFAULT_NOTICE_MS,
    () => expiries.push(Date.now() - startedAt),
    question,
  );
  await vi.advanceTimersByTimeAsync(30_000);
  expect(expiries).toEqual([expected]);
});

it("stays when it has no duration or was cancelled, also by an answer on its way", async () => {
  const expire = vi.fn();
  scheduleFeedbackDismissal(0, expire, answer(5000, 10));
  scheduleFeedbackDismissal(2000, expire, answer(5000, 300))();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(expire).not.toHaveBeenCalled();
});
