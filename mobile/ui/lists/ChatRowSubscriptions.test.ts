/*
 * Tests how rows learn of visibility and highlights, and two small observables beside them. The
 * two random tests run 300 steps from a fixed seed, so a failure repeats, and compare who was told
 * with what really changed.
 */
import { setTimeout } from "node:timers/promises";
import { expect, it, vi } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import { ChatHistoryActivity } from "./ChatHistoryActivity";
import { type ChatHighlightState, ChatRowHighlights } from "./ChatRowHighlights";
import { createChatViewValue, VisibleKeyStore } from "./VisibleKeyStore";

const rows = ["a", "b", "c", "d", "e", "f"];

it("tells a row, once, exactly when it enters or leaves the screen", () => {
  const random = seededRandom(7);
  const store = new VisibleKeyStore();
  const told = new Map<string, number>();
  let listTold = 0;
  store.subscribeToList(() => {
    listTold += 1;
  });
  for (const row of rows) store.subscribe(row, () => told.set(row, (told.get(row) ?? 0) + 1));
  for (let step = 0; step < 300; step += 1) {
    const before = rows.map((row) => store.has(row));
    told.clear();
    listTold = 0;
    // With repeated keys and in any order, as lists report them.
    const report = rows.flatMap((row) => (random(2) === 0 ? [row, row] : []));
    store.update(random(2) === 0 ? report : report.reverse());
    // Worked out from the report alone, without asking the store again. Order and repeats do not
    // matter to includes, so reversing the report in place does no harm.
    const changed = rows.filter((row, at) => before[at] !== report.includes(row));
    expect(rows.filter((row) => told.get(row) === 1)).toEqual(changed);
    // The list hears of an update once, however many rows changed, and not at all when none did.
    expect([told.size, listTold]).toEqual([changed.length, changed.length > 0 ? 1 : 0]);
  }
});

it("draws anew only the chat rows whose highlight changed", () => {
  const random = seededRandom(11);
  const some = () => rows.filter(() => random(3) === 0);
  const one = () => (random(2) === 0 ? rows[random(rows.length)] : undefined);
  const state = (): ChatHighlightState => ({
    // The chat hands over a map of times in place of a set.
    selected: new Map(some().map((row) => [row, 1])),
    menu: one(),
    focus: one(),
    deleting: random(2) === 0 ? undefined : new Set(some()),
  });
  const highlights = new ChatRowHighlights(state());
  // Made once, outside the loop: each reader remembers its last snapshot, and a new reader would
  // return a new object every time.
  const readers = rows.map((row) => highlights.rowSnapshot(row));
  const told: string[] = [];
  for (const row of rows) highlights.subscribe(row, () => told.push(row));
  for (let step = 0; step < 300; step += 1) {
    const before = readers.map((read) => read());
    told.length = 0;
    highlights.set(state());
    const changed = rows.filter((_, at) => readers[at]?.() !== before[at]);
    // Sorted because the order of telling is not fixed. A row told twice would fail here too.
    expect([...told].sort()).toEqual(changed);
  }
});

it("has no row of a covered list in sight, and those that came meanwhile once it is in front again", () => {
  const store = new VisibleKeyStore();
  store.update(["a", "b"]);
  const told: string[] = [];
  const look = (key: string) => () => told.push(`${key} ${store.has(key)}`);
  for (const key of ["a", "b", "c"]) store.subscribe(key, look(key));
  store.cover(true);
  expect(told.splice(0)).toEqual(["a false", "b false"]);
  // Arrives while the list is covered, so it is kept but shows nothing yet.
  store.update(["b", "c"]);
  expect(["a", "b", "c"].some((key) => store.has(key))).toBe(false);
  told.length = 0;
  store.cover(false);
  store.cover(false);
  // The row a left meanwhile and hears nothing, and the second uncovering adds no calls.
  expect(told).toEqual(["b true", "c true"]);
});

it("shows a selected row as selected before anything else", () => {
  const highlights = new ChatRowHighlights({ selected: new Set(["a"]), menu: "a", focus: "b" });
  expect(["a", "b", "c"].map((row) => highlights.get(row))).toEqual([
    "selected",
    "focus",
    undefined,
  ]);
  highlights.set({ selected: new Set(), menu: "a", focus: "a" });
  expect(highlights.get("a")).toBe("menu");
});

it("is busy from the first preparation to the end of the last, failed ones too", async () => {
  const activity = new ChatHistoryActivity();
  const states: boolean[] = [];
  activity.subscribe(() => states.push(activity.isBusy()));
  const lost = new Error("lost");
  // The two runs overlap, so pending goes 1, 2, 1, 0 and busy changes only at the first and last
  // step.
  const failing = activity.track(() => Promise.reject(lost), "a");
  const working = activity.track((ms) => setTimeout(ms), 5);
  await expect(failing).rejects.toBe(lost);
  await expect(working).resolves.toBeUndefined();
  // The class notifies from a timer, so the last notice comes after the promise has settled.
  await setTimeout(1);
  expect(states).toEqual([true, false]);
});

it("keeps quiet about a value that stays the same", () => {
  const value = createChatViewValue(Number.NaN);
  const listener = vi.fn();
  const leave = value.subscribe(listener);
  value.set(Number.NaN);
  value.set(0);
  value.set(-0);
  leave();
  value.set(1);
  // The two calls are for 0 and -0. Values are thus compared as Object.is does: NaN equals itself,
  // while 0 and -0 differ. The 1 comes after leaving and is not heard.
  expect(listener).toHaveBeenCalledTimes(2);
});
