import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { PresenceResult, UserPresence } from "../../api/presenceRecords";
import { presenceLabel } from "./presenceLabel";
import { profileHasChanges } from "./profileChanges";
import { VisiblePresence } from "./VisiblePresence";

const user = (index: number) => index.toString(16).padStart(64, "0");
const online = (userId: string): UserPresence => ({ userId, status: "online" });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function create(answer: (userIds: readonly string[]) => PresenceResult | Promise<PresenceResult>) {
  const asked: (readonly string[])[] = [];
  const presence = new VisiblePresence({
    getPresence: async (userIds) => {
      asked.push(userIds);
      return answer(userIds);
    },
  });
  presence.setActive(true);
  return { presence, asked };
}
const allOnline = (userIds: readonly string[]) => ({ enabled: true, items: userIds.map(online) });

it("asks for everybody on screen at once, 50 in a request", async () => {
  const { presence, asked } = create(allOnline);
  const changes = vi.fn();
  presence.subscribe(changes);
  const leave = Array.from({ length: 120 }, (_, index) => presence.watch(user(index)));
  presence.watch(user(0))();
  presence.watch("somebody");
  await vi.advanceTimersByTimeAsync(180);
  expect(asked.map(({ length }) => length)).toEqual([50, 50, 20]);
  expect([changes.mock.calls.length, presence.snapshot().size]).toEqual([1, 120]);

  await vi.advanceTimersByTimeAsync(30_000);
  expect(asked).toHaveLength(6);
  for (const unwatch of leave) unwatch();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([asked.length, presence.snapshot().size]).toEqual([6, 0]);
});

it("tells only those whose person changed", async () => {
  let lastSeenAtMs = 1;
  const { presence } = create((ids) => ({
    enabled: true,
    items: ids.map((userId) =>
      userId === user(1) ? online(userId) : { userId, status: "offline", lastSeenAtMs },
    ),
  }));
  presence.watch(user(1));
  presence.watch(user(2));
  await vi.advanceTimersByTimeAsync(180);
  const [first, second] = [vi.fn(), vi.fn()];
  presence.subscribePeer(user(1), first);
  presence.subscribePeer(user(2), second);
  await vi.advanceTimersByTimeAsync(30_000);
  lastSeenAtMs = 2;
  await vi.advanceTimersByTimeAsync(30_000);
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
});

it("does not let someone wait who appears while a request is running", async () => {
  let finish = () => {};
  const { presence, asked } = create(async (ids) => {
    if (asked.length === 1) await new Promise<void>((resolve) => (finish = resolve));
    return allOnline(ids);
  });
  presence.watch(user(1));
  await vi.advanceTimersByTimeAsync(180);
  presence.watch(user(2));
  finish();
  await vi.advanceTimersByTimeAsync(180);
  expect(presence.snapshot().has(user(2))).toBe(true);
});

it("shows nobody when the server does not tell, or fails", async () => {
  let answer: () => PresenceResult = () => ({ enabled: false, items: [] });
  const { presence, asked } = create(() => answer());
  for (let index = 0; index < 60; index += 1) presence.watch(user(index));
  await vi.advanceTimersByTimeAsync(180);
  expect([asked.length, presence.enabledSnapshot()]).toEqual([1, false]);
  answer = () => {
    throw new Error("offline");
  };
  await vi.advanceTimersByTimeAsync(30_000);
  expect([presence.enabledSnapshot(), presence.snapshot().size]).toEqual([undefined, 0]);
  answer = () => ({ enabled: true, items: [online(user(3))] });
  await vi.advanceTimersByTimeAsync(30_000);
  expect([...presence.snapshot().keys()]).toEqual([user(3)]);
});

it("labels a person in the language of the interface", () => {
  const offline = { userId: user(1), status: "offline" } as const;
  expect(presenceLabel(undefined, "en")).toBe("");
  expect(presenceLabel(online(user(1)), "fr")).toBe("En ligne");
  expect(presenceLabel({ ...offline, lastSeenAtMs: null }, "en")).toBe("Last seen recently");
  const seen = new Date(2026, 2, 5, 14, 7).getTime();
  expect(presenceLabel({ ...offline, lastSeenAtMs: seen }, "en")).toMatch(
    /^Last seen Mar 5.*02:07.PM$/,
  );
});

it("knows a profile that is worth saving", () => {
  const saved = { username: "anna_1", displayName: "Anna" };
  const differs = (input: object) => profileHasChanges({ ...saved, ...input }, saved);
  expect(
    [{ username: "ANNA_1" }, { displayName: " Anna " }, { displayName: "" }].some(differs),
  ).toBe(false);
  expect(differs({ displayName: "Ann" })).toBe(true);
});
