/*
 * Compares the incremental searches with a plain filter over random lists and queries, then counts
 * the work they do. The random part guards correctness: reusing earlier results must not change an
 * answer. The counting parts guard the savings, which a comparison of results would not reveal.
 */
import { describe, expect, it } from "vitest";
import { seededRandom } from "../../../lib/seededRandom";
import { createListSearch, createSubstringFilter } from "./listSearch";

/**
 * Must return a whole number from 0 up to, but not including, the bound, as it is used as an
 * index.
 */
type Random = (below: number) => number;
const word = (random: Random, length: number) =>
  Array.from({ length }, () => "aAbBc"[random(5)]).join("");

/** What a person does: types on, deletes, begins anew, pastes. */
function nextQuery(query: string, random: Random): string {
  // Out of ten draws, five append a letter, three delete one or two, and two start over with zero
  // to four letters, so the query can become empty.
  const kind = random(10);
  if (kind < 5) return query + word(random, 1);
  if (kind < 8) return query.slice(0, -1 - random(2));
  return word(random, random(5));
}

describe("a search while the user types", () => {
  it.each(Array.from({ length: 20 }, (_, seed) => seed))(
    "finds what a plain one finds (%i)",
    (seed) => {
      const random = seededRandom(seed);
      const items = Array.from({ length: random(40) }, () => ({ text: word(random, random(9)) }));
      const search = createListSearch(items, ({ text }) => text);
      const filter = createSubstringFilter(items, ({ text }, query) => text.includes(query));
      let query = "";
      for (let step = 0; step < 2000; step += 1) {
        query = nextQuery(query, random);
        const lower = query.toLowerCase();
        const found = search(query);
        const plain = items.filter(({ text }) => text.toLowerCase().includes(lower));
        expect(found).toEqual(query === "" ? undefined : plain);
        // When nothing is filtered out, the very same array must come back, not an equal copy.
        if (plain.length === items.length && found) expect(found).toBe(items);
        const exact = items.filter(({ text }) => text.includes(query));
        expect(filter(query)).toEqual(query === "" ? undefined : exact);
      }
    },
  );

  it("looks only at what is left", () => {
    let looked = 0;
    const items = Array.from({ length: 1000 }, (_, index) => `${index}`);
    const filter = createSubstringFilter(items, (item, query) => {
      looked += 1;
      return item.includes(query);
    });
    const cost = (query: string) => {
      looked = 0;
      filter(query);
      return looked;
    };
    // Of 0 to 999, 271 numbers contain a 9 and 19 contain "99", so each longer query tests just
    // the previous result. Going back to "99" costs nothing because that answer was kept. "x"
    // scans the whole list and finds nothing, which settles "xy" as well; the first answer for "9"
    // is still held at the end.
    expect(["9", "99", "999", "99", "x", "xy", "9"].map(cost)).toEqual([
      1000, 271, 19, 0, 1000, 0, 0,
    ]);
  });

  it("reads each text once, for other lists too", () => {
    let reads = 0;
    const items = [{ text: "An" }, { text: "bob" }];
    const texts = new Map<{ text: string }, string>();
    const textOf = ({ text }: { text: string }) => {
      reads += 1;
      return text;
    };
    expect(createListSearch(items, textOf, texts)("AN")).toEqual([items[0]]);
    // The array is a copy but its items are the same objects, and the cache is keyed by item, so
    // no text is read again.
    createListSearch([...items], textOf, texts)("b");
    expect(reads).toBe(2);
  });
});
