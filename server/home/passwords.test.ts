import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PasswordTries } from "./passwords";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("guessing gets slower; whoever has the right password gets in all the same", async () => {
  const tries = new PasswordTries(() => Date.now());
  const guess = (key: string, isRight = false) => tries.run(key, async () => isRight);
  /** How long a try takes. */
  const wait = async (isRight = false) => {
    const start = Date.now();
    const ended = guess("attacked", isRight).then(() => Date.now() - start);
    await vi.runAllTimersAsync();
    return ended;
  };
  const waits: number[] = [];
  for (let count = 0; count < 10; count += 1) waits.push(await wait());
  expect(waits).toEqual([0, 0, 0, 0, 0, 1000, 2000, 4000, 6000, 6000]);

  const many = Array.from({ length: 9 }, () => guess("attacked").catch(({ code }) => code));
  expect(await guess("elsewhere", true)).toBe(true);
  await vi.runAllTimersAsync();
  expect((await Promise.all(many)).filter((result) => result === "RATE_LIMITED")).toHaveLength(7);
  expect(await wait(true)).toBe(6000);
  expect(await wait()).toBe(0);
});

test("whoever is turned away unheard has not tried", async () => {
  const tries = new PasswordTries(() => Date.now());
  const busy = () => Promise.reject(new Error("busy"));
  for (let count = 0; count < 20; count += 1) {
    await expect(tries.run("invented", busy)).rejects.toThrow("busy");
  }
  const start = Date.now();
  await tries.run("invented", async () => false);
  expect(Date.now() - start).toBe(0);
});

test("a hundred wrong passwords without a pause are told of, once", () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const tries = new PasswordTries(() => Date.now());
  const guess = (times: number) => {
    for (let count = 0; count < times; count += 1)
      tries.noteWrong({ userID: "1", username: "ann" });
  };
  guess(99);
  vi.advanceTimersByTime(15 * 60_000);
  guess(99);
  expect(told).not.toHaveBeenCalled();
  guess(200);
  expect(told.mock.calls).toEqual([[expect.stringContaining('"ann"')]]);
  told.mockRestore();
});
