/*
 * Merges pages into keyed lists and checks the rows, their order and which array comes back. Fixed
 * cases are followed by a comparison with a plain Map over random pages, and by a count of how
 * many rows the selector visits. A `PageIndex` remembers its last list, so the order of merges
 * within a test matters.
 */
import { describe, expect, it, vi } from "vitest";
import { seededRandom } from "../../lib/seededRandom";
import { isPageAppend, mergePagesBy, PageIndex, selectPageRows } from "./PageIndex";

interface Row {
  readonly id: number;
  readonly text: string;
}
const keyOf = (row: Row) => row.id;
const row = (id: number, text = "") => ({ id, text });

describe("PageIndex", () => {
  it("knows a list that has only grown", () => {
    const merge = mergePagesBy(keyOf);
    const index = new PageIndex<Row>();
    const empty: Row[] = [];
    const first = merge(empty, [row(1), row(2)], index);
    const second = merge(first, [row(3)], index);
    expect(isPageAppend(empty, first)).toBe(false);
    expect(isPageAppend(first, second)).toBe(true);
    // The array is new but holds the same row objects, so each one matches at its position and no
    // copy is made.
    expect(merge(second, [...second], index)).toBe(second);
    // Row 2 takes over position 1, inside the old length of 3. That alone rules out an append,
    // although row 4 makes the list longer.
    const changed = merge(second, [row(2, "new"), row(4)], index);
    expect(changed.map((item) => item.text + item.id)).toEqual(["1", "new2", "3", "4"]);
    expect(isPageAppend(second, changed)).toBe(false);
    expect(second[1]?.text).toBe("");
  });

  it("starts over from a list that it did not give out", () => {
    const index = new PageIndex<Row>();
    const first = index.merge([], [row(1)], keyOf);
    // This empty array is not the list remembered, so the positions are rebuilt and row 1 does not
    // linger.
    expect(index.merge([], [row(2)], keyOf)).toEqual([row(2)]);
    index.clear();
    const rebuilt = index.merge(first, [], keyOf);
    expect(rebuilt).toEqual(first);
    expect(rebuilt).not.toBe(first);
  });

  it("agrees with the plain computation over random pages", () => {
    const random = seededRandom(7);
    // A Map keeps a key where it was first set but takes the latest value, which is the order a
    // merge must give.
    const plainMerge = (previous: readonly Row[], page: readonly Row[]) => {
      const rows = new Map<number, Row>();
      for (const item of [...previous, ...page]) rows.set(item.id, item);
      return [...rows.values()];
    };
    const select = (item: Row) => (item.id % 3 === 0 ? undefined : `${item.id}${item.text}`);
    const isValue = (value: string | undefined) => value !== undefined;

    for (let run = 0; run < 200; run += 1) {
      const index = new PageIndex<Row>();
      const selector = selectPageRows(select);
      const pool = Array.from({ length: 40 }, (_, id) => row(id));
      let list: readonly Row[] = [];
      for (let step = 0; step < 30; step += 1) {
        const page = Array.from({ length: random(6) }, () => {
          const item = pool[random(pool.length)] as Row;
          return random(4) === 0 ? { ...item, text: `v${step}` } : item;
        });
        if (random(12) === 0) index.clear();
        // The repeated first row gives a list with a duplicate key that the index never gave out.
        const previous = random(15) === 0 ? [...list, ...list.slice(0, 1)] : list;
        const before = [...previous];
        const next = index.merge(previous, page, keyOf);
        expect(next).toEqual(plainMerge(before, page));
        expect(previous).toEqual(before);
        if (isPageAppend(previous, next)) {
          expect(next.length).toBeGreaterThan(previous.length);
          expect(previous.every((item, at) => item === next[at])).toBe(true);
        }
        // Skipping some lists leaves the selector with an older input, so it must also recover by
        // a full pass.
        if (random(3) > 0) expect(selector(next)).toEqual(next.map(select).filter(isValue));
        list = next;
      }
    }
  });
});

describe("selectPageRows", () => {
  it("visits only the rows of the new page", () => {
    const index = new PageIndex<Row>();
    const select = vi.fn((item: Row) => (item.id > 0 ? item.id : undefined));
    const selector = selectPageRows(select);
    const first = index.merge([], [row(1), row(2)], keyOf);
    const output = selector(first);
    expect(selector(first)).toBe(output);
    select.mockClear();
    const second = index.merge(first, [row(-3), row(-4)], keyOf);
    // Both new rows yield undefined, so the earlier output array is kept rather than copied.
    expect(selector(second)).toBe(output);
    expect(select).toHaveBeenCalledTimes(2);
    expect(selector(index.merge(second, [row(5)], keyOf))).toEqual([1, 2, 5]);
  });
});
