/*
 * Drives the calendar through the picker state of the page. Opening and closing both abandon the
 * history's month before they change that state; a jump looks up the day's first message, closes
 * the calendar and hands the message's row to the scroll object.
 */
import { useCallback, useEffect } from "react";
import { Keyboard } from "react-native";
import { firstMessageOnDay } from "./list/chatCalendar";
import type { ChatHistory } from "./state/ChatHistory";
import type { ChatPage } from "./state/ChatPage";
import type { ChatScroll } from "./state/ChatScroll";
import { chatRowId } from "./state/rowKinds";

export interface ChatDateActions {
  readonly open: (day: number) => void;
  readonly close: () => void;
  readonly jump: (day: number) => void;
}

/** The calendar of a chat: opens at a day, loads the month that it shows, goes to the day that is chosen. */
export function useChatDates(
  page: ChatPage,
  history: ChatHistory,
  scroll: ChatScroll,
  closePickers: () => void,
  isLive: boolean,
): ChatDateActions {
  useEffect(() => {
    if (!isLive) history.abandonMonth();
  }, [history, isLive]);

  const open = useCallback(
    (day: number) => {
      history.abandonMonth();
      page.change({ picker: { day, busy: false, failed: false } });
      closePickers();
      Keyboard.dismiss();
    },
    [page, history, closePickers],
  );
  const close = useCallback(() => {
    history.abandonMonth();
    page.change({ picker: undefined });
  }, [page, history]);
  const jump = (day: number) => {
    const { messages, timeline } = page;
    if (page.getSnapshot().picker?.busy) return;
    // A timeline that holds another array says nothing about the order of this one.
    const sorted = timeline?.messages === messages && timeline.chronologicalDays;
    const first = firstMessageOnDay(messages, day, sorted);
    // Without a message on that day the calendar stays open.
    if (!first) return;
    close();
    page.pins.latest();
    // An own GIF or voice message may keep its upload's row id, "upload:" and the draft's id, so
    // clientMsgId alone could miss the row.
    scroll.focus({ id: chatRowId(first, page.ownUserId, page.memory.media), startsDay: true });
  };
  return { open, close, jump };
}
