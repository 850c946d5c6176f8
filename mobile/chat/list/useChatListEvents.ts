import { useState } from "react";
import type { MessageListProps } from "../../../platform/messageListTypes";
import { useLatest } from "../../ui/page/useLatest";

export type ChatListHandlers = Pick<
  MessageListProps<never>,
  "onLayout" | "onContentHeight" | "onScroll" | "onDragBegin" | "onDragEnd" | "onCommit"
>;

/** The same functions for the page's life, which call the newest handlers: the list never redraws for them. */
export function useChatListEvents(handlers: ChatListHandlers): ChatListHandlers {
  const latest = useLatest(handlers);
  const [events] = useState<ChatListHandlers>(() => ({
    onLayout: (height) => latest.current.onLayout(height),
    onContentHeight: (height) => latest.current.onContentHeight(height),
    onScroll: (report) => latest.current.onScroll(report),
    onDragBegin: (report) => latest.current.onDragBegin(report),
    onDragEnd: (report) => latest.current.onDragEnd(report),
    onCommit: () => latest.current.onCommit(),
  }));
  return events;
}
