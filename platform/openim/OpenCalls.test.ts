import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type CallFrame, OpenCalls } from "./OpenCalls";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const frame = (id: string, name: CallFrame["name"]): CallFrame => ({
  type: "call",
  id,
  name,
  argument: undefined,
  operationID: `op ${id}`,
});

test("a read gives up before the app would; a change waits and goes out again", async () => {
  const calls = new OpenCalls();
  const read = expect(calls.add(frame("1", "getFriendListPage"))).rejects.toMatchObject({
    code: 10007,
    operationID: "op 1",
  });
  const change = calls.add(frame("2", "deleteFriend"));
  await vi.advanceTimersByTimeAsync(11_000);
  await read;
  expect(calls.frames().map(({ id }) => id)).toEqual(["2"]);
  calls.answer({ type: "result", id: "1", value: "too late" });
  calls.answer({ type: "result", id: "2", value: "done" });
  expect(await change).toBe("done");
  expect(calls.frames()).toEqual([]);
});
