import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { CoreError, toldRefusal } from "../kernel/CoreError";
import type { GroupOperationReading, GroupOperationRequest } from "./groupAdmission";
import { groupDetails, OPERATION_ID } from "./groupFixtures";
import {
  GroupReadRaceError,
  isGroupReadRaceError,
  waitForGroupMutationConfirmation,
} from "./groupReadRaces";

const request: GroupOperationRequest = {
  kind: "group-mute",
  input: { groupId: "g", clientOperationId: OPERATION_ID, muted: true },
};
const reading = (status: "active" | "muted"): GroupOperationReading => ({
  details: groupDetails("owner", { status }),
  members: [],
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Starts a wait whose reads answer the given results in order, the last one for good. */
function wait(results: readonly unknown[], options: object = {}) {
  const seen = { reads: 0, outcome: undefined as unknown, at: -1 };
  const began = Date.now();
  const settle = (outcome: unknown) => Object.assign(seen, { outcome, at: Date.now() - began });
  const read = async () => {
    const result = results[Math.min(seen.reads, results.length - 1)];
    seen.reads += 1;
    if (result instanceof Error) throw result;
    return result as GroupOperationReading;
  };
  waitForGroupMutationConfirmation(
    request,
    { startedAtMs: 0 },
    { read, timeoutMs: 1000, assertCurrent: () => undefined, ...options },
  ).then(settle, settle);
  return seen;
}

it("reads until the change shows", async () => {
  const seen = wait([new GroupReadRaceError(), reading("active"), reading("muted")]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen).toEqual({ reads: 3, outcome: reading("muted"), at: 400 });
});

it("takes the first whole reading when it is told to", async () => {
  const seen = wait([new GroupReadRaceError(), reading("active")], { waitForMatch: false });
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen).toEqual({ reads: 2, outcome: reading("active"), at: 200 });
});

it("says after its deadline that nothing is confirmed", async () => {
  const seen = wait([reading("active")]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(seen).toMatchObject({ at: 1000, outcome: { code: "IM_FAILURE" } });
  expect(seen.outcome).toHaveProperty("message", "群管理结果尚未确认，请检查原操作结果。");
  expect(seen.reads).toBe(5);
});

it("passes on what a read fails with, a timeout of its own too", async () => {
  const failure = new CoreError("REQUEST_TIMEOUT", "own");
  const seen = wait([failure]);
  await vi.advanceTimersByTimeAsync(0);
  expect(seen).toEqual({ reads: 1, outcome: failure, at: 0 });
});

it("does not take a refused reading for a refused change", async () => {
  const status = { status: 429, serverCode: "RATE_LIMITED" };
  const seen = wait([new CoreError("HTTP_ERROR", "too many", status)]);
  await vi.advanceTimersByTimeAsync(0);
  expect(toldRefusal(seen.outcome)).toBeUndefined();
});

it("ends with its caller", async () => {
  const caller = new AbortController();
  const running = wait([reading("active")], { signal: caller.signal });
  await vi.advanceTimersByTimeAsync(300);
  caller.abort();
  const late = wait([reading("active")], { signal: caller.signal });
  await vi.advanceTimersByTimeAsync(1000);
  expect(running).toMatchObject({ reads: 2, outcome: { code: "REQUEST_CANCELLED" } });
  expect(late).toMatchObject({ reads: 0, outcome: { code: "REQUEST_CANCELLED" } });

  let isCurrent = true;
  const stale = new Error("stale");
  const assertCurrent = () => {
    if (!isCurrent) throw stale;
  };
  const left = wait([reading("active")], { assertCurrent });
  await vi.advanceTimersByTimeAsync(100);
  isCurrent = false;
  await vi.advanceTimersByTimeAsync(200);
  expect(left).toMatchObject({ reads: 1, outcome: stale });
});

it("knows a race by its fields", () => {
  const error = (fields: object) => Object.assign(new Error("x"), fields);
  expect(isGroupReadRaceError(error({ groupReadRace: true, code: "IM_NOT_READY" }))).toBe(true);
  expect(isGroupReadRaceError(error({ groupReadRace: true, code: "IM_FAILURE" }))).toBe(false);
});
