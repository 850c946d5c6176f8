import type { ScrollReport } from "../../../platform/messageListTypes";
import type { ChatHistory } from "./ChatHistory";
import type { ChatPage } from "./ChatPage";
import type { FocusTarget } from "./chatState";
import { nextFrame } from "./nextFrame";
import {
  createReadingAnchor,
  createReadingOffsetRestore,
  createReadingRowIndex,
  createReadingRowTracker,
  isChatTailAligned,
  NEAR_BOTTOM_DISTANCE,
  type ReadingAnchor,
  type ReadingOffsetRestore,
  type ReadingRow,
} from "./readingPosition";
import { type ChatItem, type ChatTimelineRow, chatRowId, isShortMediaChat } from "./rowKinds";

/** A day row and its margins, above a row that has none. */
const DAY_ROW_HEIGHT = 32;
const WINDOW_TOP_DISTANCE = 220;

/** Where the reader stands in one open chat, and what follows when the list moves. */
export class ChatScroll {
  readonly anchor: ReadingAnchor;
  readonly restore: ReadingOffsetRestore;
  /** The row that the list opens at. */
  readonly openingRow: ReadingRow | undefined;
  readonly #page: ChatPage;
  readonly #history: ChatHistory;
  readonly #track: ReturnType<typeof createReadingRowTracker>;
  readonly #indexOf: ReturnType<typeof createReadingRowIndex>;
  #dragStart = 0;
  /** The person went to a message: its place counts from then on, as after a drag. */
  #hasJumped = false;
  #keepsEndForKeyboard = false;
  #keepsEndForPanel = false;

  constructor(page: ChatPage, history: ChatHistory, firstRows: readonly ChatTimelineRow[]) {
    this.#page = page;
    this.#history = history;
    const rowId = (row: ChatItem) => chatRowId(row, page.ownUserId, page.memory.media);
    this.#track = createReadingRowTracker(rowId);
    this.#indexOf = createReadingRowIndex(rowId);

    const { offset, readingRow } = page.memory;
    const canReturn = !page.openedAtBottom && readingRow !== undefined;
    const hasRow = canReturn && this.indexOf(readingRow.id, firstRows) >= 0;
    this.openingRow = hasRow ? readingRow : undefined;
    const canScroll = () => page.isShown && page.list !== null;
    this.restore = createReadingOffsetRestore(hasRow ? 0 : offset, {
      nextFrame,
      canScroll,
      scroll: (distance) => {
        const height = page.contentHeight - page.getSnapshot().listHeight;
        if (distance <= 0) page.list?.scrollToEnd(false);
        else page.list?.scrollToOffset(Math.max(0, height - distance));
      },
    });
    this.anchor = createReadingAnchor({
      nextFrame,
      canScroll,
      indexOf: (id) => this.indexOf(id),
      scroll: (index) => this.#show(index),
    });
  }

  indexOf(id: string, rows = this.#page.timeline?.rows ?? []): number {
    return this.#indexOf(rows, id);
  }

  /** The list moves for another reason than the reader's saved place or a message to show. */
  interrupt(): void {
    this.anchor.interrupt();
    this.restore.interrupt();
    this.#page.change({ focus: undefined });
  }

  /** Shows a message as soon as it is among the rows. */
  focus(target: FocusTarget): void {
    this.interrupt();
    this.#page.change({ focus: target, atBottom: false });
    this.seek();
  }

  /** Called when the rows have changed. */
  seek(): void {
    const { focus } = this.#page.getSnapshot();
    if (focus && this.indexOf(focus.id) >= 0) this.anchor.focus(focus.id);
  }

  /** New rows at the end pull the list along only while this holds. */
  get isPinnedToBottom(): boolean {
    const { memory, dragged, value, hasPinnedWindow } = this.#page;
    return (
      value.active &&
      memory.offset <= NEAR_BOTTOM_DISTANCE &&
      !hasPinnedWindow &&
      !this.restore.pending &&
      (!dragged || memory.offset <= 1)
    );
  }

  readonly goBottom = (): void => {
    const page = this.#page;
    this.interrupt();
    page.pins.latest();
    page.memory.offset = 0;
    page.change({ atBottom: true });
    page.list?.scrollToEnd(false);
  };

  readonly onScroll = (report: ScrollReport): void => {
    const page = this.#page;
    const distance = this.#save(report);
    if (distance === undefined || !page.pagingArmed) return;
    if (page.hasPinnedWindow) {
      this.#pageWindow(report);
      return;
    }
    const { offset, listHeight } = report;
    const movesUp = offset <= 0 || (offset < this.#dragStart && distance > NEAR_BOTTOM_DISTANCE);
    if (movesUp && offset <= listHeight && this.#history.canLoadOlder) this.#loadOlder();
  };

  readonly onDragBegin = (report: ScrollReport): void => {
    const page = this.#page;
    this.#dragStart = report.offset;
    page.dragged = true;
    page.pagingArmed = true;
    page.dragCount += 1;
    this.#keepsEndForKeyboard = false;
    this.#keepsEndForPanel = false;
    this.interrupt();
    // A list that is at its edge already does not move, and so reports nothing.
    if (page.hasPinnedWindow) this.#pageWindow(report);
    else if (
      (report.offset <= 0 || isShortMediaChat(this.#page.messages)) &&
      this.#history.canLoadOlder
    ) {
      this.#loadOlder();
    }
  };

  readonly onDragEnd = (report: ScrollReport): void => {
    const distance = this.#save(report);
    if (distance !== undefined && distance <= 1 && this.#hasReadWindow) this.goBottom();
  };

  readonly onLayout = (height: number): void => {
    const page = this.#page;
    const before = page.getSnapshot().listHeight;
    this.restore.layout(height);
    if (height === before) return;
    page.change({ listHeight: height });
    const keepsEnd =
      this.#keepsEndForKeyboard ||
      this.#keepsEndForPanel ||
      (page.hasInputFocus && this.isPinnedToBottom);
    if (height >= before || !keepsEnd || !page.value.active || page.hasPinnedWindow) return;
    this.#keepsEndForKeyboard = false;
    this.#keepsEndForPanel = false;
    page.list?.scrollToEnd(false);
  };

  readonly onContentHeight = (height: number): void => {
    this.#page.contentHeight = height;
    this.restore.resized(height);
  };

  keyboardShows(): void {
    if (this.#page.hasInputFocus && this.isPinnedToBottom) this.#keepsEndForKeyboard = true;
  }

  keyboardHides(): void {
    this.#keepsEndForKeyboard = false;
  }

  panelResizes(grows: boolean): void {
    this.#keepsEndForPanel = grows && this.isPinnedToBottom;
  }

  /** A page that opened at its end may report otherwise while its rows are measured. */
  settleAtEnd(): void {
    const page = this.#page;
    const edges = page.list?.edges();
    if (this.restore.pending || !isChatTailAligned(edges?.content, edges?.container)) return;
    page.memory.offset = 0;
    page.memory.readingRow = undefined;
    page.change({ atBottom: true });
  }

  /** The distance from the end, when it was the reader who chose it. */
  #save({ offset, contentHeight, listHeight }: ScrollReport): number | undefined {
    const { mounted, value, memory, dragged, hasPinnedWindow, timeline, list } = this.#page;
    const distance = Math.max(0, contentHeight - listHeight - offset);
    if (!mounted || !value.active || !this.restore.accept(distance)) return undefined;
    // The history around a pin is no place to come back to.
    if (!hasPinnedWindow) memory.offset = distance;
    const atBottom = distance <= NEAR_BOTTOM_DISTANCE;
    this.#page.change({ atBottom });
    if ((dragged || this.#hasJumped) && !hasPinnedWindow && timeline && list) {
      memory.readingRow = atBottom
        ? undefined
        : this.#track(timeline.rows, list, offset, this.#page.readingLine);
    }
    return distance;
  }

  #show(index: number): void {
    const { timeline, list } = this.#page;
    const { focus } = this.#page.getSnapshot();
    if (!timeline || !list || !focus) return;
    this.#page.change({ focus: undefined });
    this.#hasJumped = true;
    const hasDayRow = timeline.rows[index - 1]?.kind === "day";
    if (!focus.startsDay) list.scrollToIndex(index, 0.5);
    else if (hasDayRow) list.scrollToIndex(index - 1, 0, -this.#page.readingLine);
    else list.scrollToIndex(index, 0, -(this.#page.readingLine + DAY_ROW_HEIGHT));
    // A list that is at its end already does not move, and so reports nothing.
    nextFrame(() => {
      if (this.#page.isShown && !this.#page.hasPinnedWindow) this.settleAtEnd();
    });
  }

  #loadOlder(): void {
    this.#page.pagingArmed = false;
    void this.#history.loadOlder();
  }

  /** Extends the history around a pin when the list is near one of its edges. */
  #pageWindow({ offset, contentHeight, listHeight }: ScrollReport): void {
    const { pins, messages } = this.#page;
    pins.grow(messages.findLast(({ sequence }) => sequence)?.sequence ?? 0);
    const { window, busy, historyError } = pins.getSnapshot();
    if (!window || busy || historyError) return;
    const distance = contentHeight - listHeight - offset;
    if (offset < WINDOW_TOP_DISTANCE && window.begin > 1) this.#loadWindow("older");
    else if (distance <= NEAR_BOTTOM_DISTANCE && window.end < window.maxSequence) {
      this.#loadWindow("newer");
    }
  }

  /** The history around a pin now ends as the chat does, which takes its place unseen and goes on. */
  get #hasReadWindow(): boolean {
    const { window } = this.#page.pins.getSnapshot();
    // What is selected may not be loaded in the chat.
    const { historyInitialized, selectMode } = this.#page.getSnapshot();
    if (!window || !historyInitialized || selectMode) return false;
    return window.end >= window.maxSequence;
  }

  #loadWindow(direction: "older" | "newer"): void {
    this.#page.pagingArmed = false;
    void this.#page.pins.more(direction);
  }
}
