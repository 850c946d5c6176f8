/*
 * Checks the chat's scrolling helpers with frames driven by hand and, for the sent bubble, a fake
 * clock. Tasks given to the fake nextFrame wait in a set until a test calls pass(), so a test
 * decides what happens before and after a frame. What the helpers would do to a list lands in
 * plain arrays or mocks, which the assertions read together with the returned values.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { text } from "../../../core/messages/messageFixtures";
import type { MessageListHandle } from "../../../platform/messageListTypes";
import { groupChatDays } from "./chatDays";
import {
  createReadingAnchor,
  createReadingOffsetRestore,
  createReadingRowTracker,
  isChatTailAligned,
} from "./readingPosition";
import { watchSentBubblePosition } from "./sentBubble";

/** Frames that a test lets pass one by one. */
function frames() {
  const waiting = new Set<() => void>();
  return {
    nextFrame(task: () => void) {
      waiting.add(task);
      return () => void waiting.delete(task);
    },
    pass() {
      // The set is copied and emptied first, so a task that asks for another frame while it runs
      // waits for the next pass() instead of running in this one.
      const tasks = [...waiting];
      waiting.clear();
      for (const task of tasks) task();
    },
  };
}

describe("returning to a saved distance from the end", () => {
  const start = (saved: number) => {
    const { nextFrame, pass } = frames();
    const scrolls: number[] = [];
    const restore = createReadingOffsetRestore(saved, {
      nextFrame,
      canScroll: () => true,
      scroll: (distance) => scrolls.push(distance),
    });
    return { restore, pass, scrolls };
  };

  it("waits for rows that are tall enough and takes no other position for the reader's", () => {
    const { restore, pass, scrolls } = start(500);
    restore.layout(800);
    restore.resized(700);
    pass();
    expect(scrolls).toEqual([]);
    expect(restore.accept(500)).toBe(false);
    // Only the last height counts: at 1000 the distance would be cut to 1000 - 800 = 200, but the
    // second call replaces that frame, and min(500, 2000 - 800) gives 500.
    restore.resized(1000);
    restore.resized(2000);
    pass();
    expect(scrolls).toEqual([500]);
    expect(restore.accept(1200)).toBe(false);
    expect(restore.accept(500.6)).toBe(true);
    expect(restore.pending).toBe(false);
    expect(restore.accept(1200)).toBe(true);
  });

  // 80 is the limit itself and must be exceeded; -5 is raised to 0, and NaN becomes 0.
  it.each([80, 0, -5, Number.NaN])("restores nothing for %s", (saved) => {
    expect(start(saved).restore.pending).toBe(false);
  });

  it("ends with the reader's own scrolling", () => {
    const { restore, pass, scrolls } = start(500);
    restore.layout(800);
    restore.resized(2000);
    restore.interrupt();
    pass();
    expect(scrolls).toEqual([]);
    expect(restore.accept(3)).toBe(true);
  });
});

it("of two messages to show, only the last is shown, and an old cancel does not stop it", () => {
  const { nextFrame, pass } = frames();
  const shown: number[] = [];
  const anchor = createReadingAnchor({
    nextFrame,
    canScroll: () => true,
    indexOf: Number,
    scroll: (index) => shown.push(index),
  });
  const cancelFirst = anchor.focus("1");
  anchor.focus("2");
  // The first task left the set when the second focus began, so this late call removes nothing.
  cancelFirst();
  pass();
  expect(shown).toEqual([2]);
});

it("the reading row is the first that shows below the line, whatever was found before", () => {
  const noon = new Date(2026, 2, 10, 12).getTime();
  // All forty messages fall on one day, so row 0 is the day row and m0 stands at row 1; hence the
  // index - 1 below.
  const { rows } = groupChatDays(
    Array.from({ length: 40 }, (_, index) =>
      text({ clientMsgId: `m${index}`, sentAtMs: noon + index }),
    ),
  );
  const height = (index: number) => (index === 0 ? 30 : 40 + 13 * (index % 5));
  const tops = rows.map((_, index) =>
    rows.slice(0, index).reduce((sum, _row, before) => sum + height(before), 0),
  );
  const list = {
    firstItemOffset: () => 12,
    layout: (index: number) => ({ y: tops[index] as number, height: height(index) }),
    visibleRange: () => ({ first: 0, last: rows.length - 1 }),
  } as MessageListHandle;
  const track = createReadingRowTracker((row) => row.clientMsgId);
  // One tracker serves all offsets, so its remembered row is tried both near and far: 700, 760 and
  // 730 stay at m11, then 90 jumps back. There row 2 begins at 83 and is 66 high, so it ends at 12
  // + 149 - 90 = 71, past the line at 56: m1 with screenTop 5.
  for (const offset of [0, 700, 760, 730, 90, 1500, 1440]) {
    const index = tops.findIndex((top, row) => row > 0 && 12 + top + height(row) - offset > 56);
    const expected = { id: `m${index - 1}`, screenTop: 12 + (tops[index] as number) - offset };
    expect(track(rows, list, offset, 56)).toEqual(expected);
  }
});

it("the tail is aligned within one point of two measured views", () => {
  const edge = (bottom: number, height = 10) => ({ bottom, height });
  expect(isChatTailAligned(edge(800), edge(801))).toBe(true);
  expect(isChatTailAligned(edge(800), edge(801.5))).toBe(false);
  expect(isChatTailAligned(edge(800, 0), edge(800))).toBe(false);
  expect(isChatTailAligned(undefined, edge(800))).toBe(false);
});

describe("the bubble of a new message", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it("shows once it stands in its place, to which the list is moved meanwhile", () => {
    const { nextFrame, pass } = frames();
    let overlap = 40;
    const [align, reveal] = [vi.fn(), vi.fn()];
    const watch = watchSentBubblePosition(() => ({ overlap, align }), reveal, nextFrame);
    pass();
    pass();
    // The second pass finds the same overlap with no time gone by, so it does not align again but
    // sets a check 64 ms later.
    expect(align).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(64);
    pass();
    expect(align).toHaveBeenCalledTimes(2);
    overlap = 2;
    watch.schedule();
    pass();
    expect(reveal).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(1000);
    expect(reveal).toHaveBeenCalledTimes(1);
  });

  it("shows after half a second when it can't be measured, and never after a stop", () => {
    const reveal = vi.fn();
    // These frames never pass, so only the 500 ms timer can reveal. Both watches share one mock,
    // so a count of one also shows that the stopped watch stayed silent.
    watchSentBubblePosition(() => undefined, reveal, frames().nextFrame);
    watchSentBubblePosition(() => undefined, reveal, frames().nextFrame).stop();
    vi.advanceTimersByTime(499);
    expect(reveal).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(reveal).toHaveBeenCalledTimes(1);
  });
});
