/*
 * Compares telling only the subscribed rows of a change with letting all 10,000 rows read their
 * state. In both ratios the second side makes the same kind of change as the first and then reads
 * every row on top.
 */
import { ChatRowHighlights } from "../mobile/ui/lists/ChatRowHighlights";
import { VisibleKeyStore } from "../mobile/ui/lists/VisibleKeyStore";
import type { Measurement } from "./Measurement";
import { timeRatio } from "./timing";

const rows = Array.from({ length: 10_000 }, (_, index) => `row ${index}`);

/** A list scrolls on by one row: the two rows concerned are told, or every row asks for itself. */
function visibilityRatio(): number {
  const store = new VisibleKeyStore();
  const seen = new Map<string, boolean>();
  for (const row of rows) store.subscribe(row, () => seen.set(row, store.has(row)));
  let top = 0;
  const scroll = () => {
    // Wraps before the end: `top` runs from 0 to 9,987, so the slice always has 12 rows.
    top = (top + 1) % (rows.length - 12);
    store.update(rows.slice(top, top + 12));
  };
  return timeRatio(2000, scroll, () => {
    scroll();
    for (const row of rows) seen.set(row, store.has(row));
  });
}

/** One more message of a chat is selected. */
function highlightRatio(): number {
  const selected = new Map<string, number>();
  const highlights = new ChatRowHighlights({ selected });
  const readers = rows.map((row) => highlights.rowSnapshot(row));
  for (const [index, read] of readers.entries()) highlights.subscribe(rows[index] ?? "", read);
  const select = (round: number) => {
    // Each map holds a single row, so a new selection also ends the previous one.
    highlights.set({ selected: new Map([[rows[round] ?? "", round]]) });
  };
  return timeRatio(2000, select, (round) => {
    // For the same round number the two sides select different rows: round 5 means row 5 there and
    // row 1,005 here.
    select(round + 1000);
    for (const read of readers) read();
  });
}

export async function run(): Promise<Measurement[]> {
  return [
    { name: "Rows told of scrolling against rows asking", ratio: visibilityRatio(), aim: 0.05 },
    { name: "Rows told of a selection against rows asking", ratio: highlightRatio(), aim: 0.05 },
  ];
}
