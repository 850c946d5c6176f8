import { describe, expect, it } from "vitest";
import { HistorySearch } from "./HistorySearch";
import { searchSnippet } from "./searchSnippet";

type Session = ConstructorParameters<typeof HistorySearch>[0];

/** A history of so many pages; `answers` may replace single ones. */
function sessionOf(pages: number, answers: Record<number, () => Promise<unknown>> = {}) {
  const asked: (string | undefined)[] = [];
  const snapshot = { generation: 1, phase: "ready" };
  const session = {
    snapshot,
    async loadHistory({ cursor }: { cursor?: string }) {
      asked.push(cursor);
      const page = Number(cursor ?? 0);
      const answer = answers[asked.length];
      if (answer) return answer();
      return { items: [], nextCursor: page + 1 < pages ? String(page + 1) : undefined };
    },
  } as unknown as Session;
  return { asked, snapshot, search: new HistorySearch(session, "chat") };
}

describe("a pass through the history", () => {
  it("reads fifteen pages, and the next one goes on there", async () => {
    const { asked, search } = sessionOf(20);
    await search.pass();
    expect(asked).toHaveLength(15);
    expect(search.getSnapshot()).toMatchObject({ done: true, busy: false, cursor: "15" });
    expect(HistorySearch.hasMore(search.getSnapshot())).toBe(true);
    await search.pass();
    expect(asked.at(15)).toBe("15");
    expect(HistorySearch.hasMore(search.getSnapshot())).toBe(false);
  });

  it("goes on behind the last page after a failure", async () => {
    const { asked, search } = sessionOf(5, { 3: () => Promise.reject(new Error("lost")) });
    await search.pass();
    expect(search.getSnapshot()).toMatchObject({ failed: true, done: false, cursor: "2" });
    await search.pass();
    expect(asked).toEqual([undefined, "1", "2", "2", "3", "4"]);
    expect(search.getSnapshot()).toMatchObject({ failed: false, done: true, cursor: undefined });
  });

  it("takes a cursor that comes back for the end", async () => {
    const { search } = sessionOf(9, { 3: async () => ({ items: [], nextCursor: "2" }) });
    await search.pass();
    expect(HistorySearch.hasMore(search.getSnapshot())).toBe(false);
  });

  it("stops without a word when the session or a newer pass replaced it", async () => {
    const { asked, snapshot, search } = sessionOf(9);
    const pass = search.pass();
    snapshot.generation = 2;
    await pass;
    expect(asked).toHaveLength(1);
    expect(search.getSnapshot()).toMatchObject({ done: false, busy: false, failed: false });

    const other = sessionOf(3);
    const first = other.search.pass();
    await other.search.pass();
    await first;
    expect(other.search.getSnapshot()).toMatchObject({ done: true, busy: false });
  });
});

describe("the snippet of a result", () => {
  const shown = (text: string, word: string) => {
    const needle = { lower: word.toLowerCase(), length: word.length };
    const parts = searchSnippet(text, needle, text.toLowerCase().indexOf(needle.lower));
    return parts.map((part) => (part.isMatch ? `[${part.text}]` : part.text)).join("");
  };

  it.each([
    ["a Boat and a boat", "boat", "a [Boat] and a [boat]"],
    [`${"x".repeat(100)}boat`, "boat", `…${"x".repeat(22)}[boat]`],
    [`boat${"x".repeat(200)}`, "boat", `[boat]${"x".repeat(136)}`],
    ["one\n\ntwo", "two", "one [two]"],
    ["one\n\ntwo", "one\n\ntwo", "one two"],
  ])("of %j for %j", (text, word, expected) => {
    expect(shown(text, word)).toBe(expected);
  });

  it("never begins or ends within a character", () => {
    for (let before = 0; before < 4; before += 1) {
      const snippet = shown(
        `${"x".repeat(before)}${"😀".repeat(40)}boat${"😀".repeat(90)}`,
        "boat",
      );
      expect(snippet).not.toMatch(/\p{Surrogate}/u);
    }
  });
});
