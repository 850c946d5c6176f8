import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { LazyPart } from "./LazyPart";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("fetches once for all who ask, and again only after a failure", async () => {
  let tries = 0;
  const part = new LazyPart(async () => {
    tries += 1;
    if (tries === 1) throw new Error("The server is away");
    return "part";
  });
  const asked = [part.load(), part.load()];
  expect(part.loaded).toBeUndefined();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await Promise.all(asked)).toEqual(["part", "part"]);
  expect(await part.load()).toBe("part");
  expect(part.loaded).toBe("part");
  expect(tries).toBe(2);
});
