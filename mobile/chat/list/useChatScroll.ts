import { useEffect, useLayoutEffect, useState } from "react";
import { keyboard } from "../../../platform/keyboard";
import type { ChatHistory } from "../state/ChatHistory";
import type { ChatPage } from "../state/ChatPage";
import { ChatScroll } from "../state/ChatScroll";
import type { ChatState } from "../state/chatState";
import { claimEntryHistoryBuffer } from "../state/historyBridge";
import { nextFrame } from "../state/nextFrame";
import type { RowStores } from "./RowStores";

export interface ChatFocusRoute {
  readonly focusMessageId?: string | undefined;
  readonly focusToken?: number | undefined;
  /** Outlives the page's state, so that a new login does not jump once more. */
  readonly handledFocus: { current: number | undefined };
  readonly entering?: boolean | undefined;
}

const ROUTE_HIGHLIGHT_MS = 2200;
const PIN_HIGHLIGHT_MS = 2000;

/** Keeps the list where it belongs: the reader's place, a message to show, the newest end. */
export function useChatScroll(
  page: ChatPage,
  history: ChatHistory,
  state: ChatState,
  { timeline }: RowStores,
  active: boolean,
  { focusMessageId, focusToken, handledFocus, entering = false }: ChatFocusRoute,
): ChatScroll {
  const [scroll] = useState(() => new ChatScroll(page, history, timeline.rows));

  useEffect(() => {
    if (!active) scroll.interrupt();
  }, [scroll, active]);
  useEffect(() => () => scroll.interrupt(), [scroll]);
  useEffect(
    () =>
      keyboard.subscribe((height) => {
        if (height > 0) scroll.keyboardShows();
        else scroll.keyboardHides();
      }),
    [scroll],
  );

  // Before the chat counts as read: the end of its list is not what will be seen.
  useLayoutEffect(() => {
    if (focusMessageId === undefined || focusToken === undefined) return;
    if (handledFocus.current === focusToken) return;
    handledFocus.current = focusToken;
    page.pins.latest();
    scroll.focus({ id: focusMessageId, startsDay: false });
    return page.highlightFor(focusMessageId, ROUTE_HIGHLIGHT_MS);
  }, [page, scroll, focusMessageId, focusToken, handledFocus]);

  const { focusId, focusRevision } = page.pins.getSnapshot();
  // The same pin can be asked for again.
  useEffect(() => {
    if (focusId === undefined) return;
    scroll.focus({ id: focusId, startsDay: false });
    return page.highlightFor(focusId, PIN_HIGHLIGHT_MS);
  }, [page, scroll, focusId, focusRevision]);

  const { rows } = timeline;
  // The row to show may be among the new rows.
  useEffect(() => {
    scroll.seek();
  }, [scroll, rows]);

  useHistoryFill(page, history, scroll, state, rows.length, entering);
  useTailAlignment(page, scroll, state, rows.length, entering);
  return scroll;
}

/** Loads older messages until the rows fill the screen, and then once a little more than that. */
function useHistoryFill(
  page: ChatPage,
  history: ChatHistory,
  scroll: ChatScroll,
  state: ChatState,
  rowCount: number,
  entering: boolean,
): void {
  const { fittingHeight, listHeight, listLoaded, historyLoading, olderCursor, atBottom } = state;
  // Each of them may call for the next page.
  useEffect(() => {
    if (rowCount === 0 || listHeight === 0) return;
    return nextFrame(() => {
      const last = page.list?.layout(rowCount - 1);
      const space = page.rowsSpace;
      if (!last || space <= 0) return;
      const bottom = last.y + last.height;
      if (page.hasPinnedWindow) {
        if (bottom <= space + 1) page.fillPinnedWindow();
        return;
      }
      if (!history.canLoadOlder) return;
      const isQuiet =
        page.openedAtBottom &&
        listLoaded &&
        !entering &&
        !page.getSnapshot().focus &&
        !scroll.restore.pending &&
        !page.dragged;
      const isShort = bottom <= space + 1;
      if (isShort || (isQuiet && claimEntryHistoryBuffer(page.memory, bottom, space, listHeight))) {
        void history.loadOlder();
      }
    });
  }, [
    page,
    history,
    scroll,
    rowCount,
    fittingHeight,
    listHeight,
    listLoaded,
    historyLoading,
    olderCursor,
    atBottom,
    entering,
  ]);
}

/** A page that opened at its end may have been reported otherwise while its rows were measured. */
function useTailAlignment(
  page: ChatPage,
  scroll: ChatScroll,
  state: ChatState,
  rowCount: number,
  entering: boolean,
): void {
  const { atBottom, listLoaded, listHeight, historyLoading, focus, appActive } = state;
  // A message to show that is not among the loaded ones does not hold the page up for ever.
  const isSeeking = focus !== undefined && (historyLoading || scroll.indexOf(focus.id) >= 0);
  const canSettle =
    page.openedAtBottom && !atBottom && listLoaded && !entering && appActive && !isSeeking;
  // Checked again when the list or its rows change.
  useEffect(() => {
    if (!canSettle) return;
    return nextFrame(() => {
      if (page.isShown && !page.dragged && !page.hasPinnedWindow) scroll.settleAtEnd();
    });
  }, [page, scroll, canSettle, listHeight, rowCount]);
}
