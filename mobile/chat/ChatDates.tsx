import type { ChatMessage } from "../../core/messages/chatMessage";
import { useLocale } from "../i18n/LocaleContext";
import { ChatDatePicker } from "./DatePicker";
import type { ChatHistory } from "./state/ChatHistory";
import type { ChatState } from "./state/chatState";
import type { ChatTimeline } from "./state/chatTimeline";
import type { ChatDateActions } from "./useChatDates";

export interface ChatDatesProps {
  readonly state: ChatState;
  readonly messages: readonly ChatMessage[];
  readonly timeline: ChatTimeline;
  readonly history: ChatHistory;
  readonly dates: ChatDateActions;
}

/** The calendar over the chat, while it is open. */
export function ChatDates({ state, messages, timeline, history, dates }: ChatDatesProps) {
  const { choose } = useLocale();
  const { picker, olderCursor } = state;
  if (!picker) return null;
  // The timeline knows its days already, unless it shows something else than the whole chat.
  const isWholeChat = timeline.messages === messages;
  return (
    <ChatDatePicker
      initial={picker.day}
      messages={isWholeChat ? timeline.rows : messages}
      dateHeaders={isWholeChat ? timeline.stickyHeaderIndices : undefined}
      hasEarlierHistory={olderCursor !== undefined}
      busy={picker.busy}
      notice={
        picker.failed
          ? choose("历史消息加载失败，请重试。", "History could not load. Please try again.")
          : ""
      }
      onSelect={dates.jump}
      onMonthChange={history.loadUntil}
      close={dates.close}
    />
  );
}
