import type { Edges, MessageListHandle } from "../../../platform/messageListTypes";
import type { ChatTimelineRow } from "./rowKinds";

/** At most this far from its end, the list counts as being at its end. */
export const NEAR_BOTTOM_DISTANCE = 80;

export interface ReadingRow {
  readonly id: string;
  /** The row's top edge below the top of the list; negative when the row begins above it. */
  readonly screenTop: number;
}

type Rows = readonly ChatTimelineRow[];
type RowId = (row: Exclude<ChatTimelineRow, { kind: "day" }>) => string;

/** True when the list's content ends where its container ends. */
export function isChatTailAligned(
  content: Edges | undefined,
  container: Edges | undefined,
): boolean {
  if (!content || !container || content.height <= 0 || container.height <= 0) return false;
  return Math.abs(content.bottom - container.bottom) <= 1;
}

/** Finds the message row at the reading line, the first one that is not hidden by the header. */
export function createReadingRowTracker(rowId: RowId) {
  let known: number | undefined;
  return (
    rows: Rows,
    list: MessageListHandle,
    scrollOffset: number,
    readingLine: number,
  ): ReadingRow | undefined => {
    const rowAt = (index: number) => {
      const row = rows[index];
      const layout = row && row.kind !== "day" ? list.layout(index) : undefined;
      if (!row || row.kind === "day" || !layout) return undefined;
      const screenTop = list.firstItemOffset() + layout.y - scrollOffset;
      return { id: rowId(row), screenTop, bottom: screenTop + layout.height };
    };
    const answer = (index: number, { id, screenTop }: ReadingRow): ReadingRow => {
      known = index;
      return { id, screenTop };
    };

    if (known !== undefined) {
      const last = rowAt(known);
      const neighbour = last && last.screenTop > readingLine ? known - 1 : known + 1;
      for (const index of [known, neighbour]) {
        const row = rowAt(index);
        if (row && row.screenTop <= readingLine && row.bottom > readingLine) {
          return answer(index, row);
        }
      }
    }
    const { first, last } = list.visibleRange();
    for (let index = first; index <= last; index += 1) {
      const row = rowAt(index);
      if (row && row.bottom > readingLine) return answer(index, row);
    }
    known = undefined;
    return undefined;
  };
}

/** The index of a row by its id; the last answer is remembered for the same rows. */
export function createReadingRowIndex(rowId: RowId) {
  let known: { rows: Rows; id: string; index: number } | undefined;
  return (rows: Rows, id: string): number => {
    if (known?.rows !== rows || known.id !== id) {
      const index = rows.findIndex((row) => row.kind !== "day" && rowId(row) === id);
      known = { rows, id, index };
    }
    return known.index;
  };
}

/** Runs a task before the next frame; returns the function that cancels it. */
export type NextFrame = (task: () => void) => () => void;

interface AnchorDoors {
  readonly nextFrame: NextFrame;
  readonly canScroll: () => boolean;
  readonly indexOf: (id: string) => number;
  readonly scroll: (index: number) => void;
}

export interface ReadingAnchor {
  /** Scrolls to the row on the next frame; returns the function that calls this target off. */
  readonly focus: (id: string) => () => void;
  readonly interrupt: () => void;
}

/** Brings one row at a time into view; a newer target replaces the older one. */
export function createReadingAnchor(doors: AnchorDoors): ReadingAnchor {
  let cancel = () => {};
  const interrupt = () => {
    cancel();
    cancel = () => {};
  };
  return {
    interrupt,
    focus(id) {
      interrupt();
      const own = doors.nextFrame(() => {
        if (!doors.canScroll()) return;
        const index = doors.indexOf(id);
        if (index >= 0) doors.scroll(index);
      });
      cancel = own;
      return own;
    },
  };
}

interface RestoreDoors {
  readonly nextFrame: NextFrame;
  readonly canScroll: () => boolean;
  /** Scrolls so that the list stands this far from its end. */
  readonly scroll: (distance: number) => void;
}

export interface ReadingOffsetRestore {
  /** While true, scroll reports are not yet the person's reading position. */
  readonly pending: boolean;
  readonly layout: (listHeight: number) => void;
  readonly resized: (contentHeight: number) => void;
  /** Whether a reported distance may be stored. */
  readonly accept: (distance: number) => boolean;
  readonly interrupt: () => void;
}

/** Brings a reopened chat back to its saved distance from the end, as soon as its rows are tall enough. */
export function createReadingOffsetRestore(
  saved: number,
  doors: RestoreDoors,
): ReadingOffsetRestore {
  const target = Number.isFinite(saved) ? Math.max(0, saved) : 0;
  let pending = target > NEAR_BOTTOM_DISTANCE;
  let hasScrolled = false;
  let [listHeight, contentHeight] = [0, 0];
  let cancel = () => {};
  const end = () => {
    pending = false;
    cancel();
  };
  const schedule = () => {
    if (!pending || listHeight <= 0 || contentHeight <= listHeight || !doors.canScroll()) return;
    cancel();
    cancel = doors.nextFrame(() => {
      if (!pending || !doors.canScroll()) return;
      hasScrolled = true;
      doors.scroll(Math.min(target, contentHeight - listHeight));
    });
  };
  const isHeight = (height: number) => Number.isFinite(height) && height > 0;
  return {
    get pending() {
      return pending;
    },
    layout(height) {
      if (isHeight(height)) listHeight = height;
      schedule();
    },
    resized(height) {
      if (isHeight(height)) contentHeight = height;
      schedule();
    },
    accept(distance) {
      if (!Number.isFinite(distance)) return false;
      if (!pending) return true;
      if (!hasScrolled || Math.abs(distance - target) > 1) return false;
      end();
      return true;
    },
    interrupt: end,
  };
}
