import { localDayBounds } from "../../../core/i18n/messageTime";
import { type ChatMessage, shownTime, type TimedMessage } from "../../../core/messages/chatMessage";
import { historyInsertionIndex } from "../../../core/messages/history/historyOrder";

export interface ChatCalendar {
  readonly time: Intl.DateTimeFormat;
  readonly day: Intl.DateTimeFormat;
  readonly yearDay: Intl.DateTimeFormat;
}

const calendars = new Map<string, ChatCalendar>();

/** The date and time formatters of a chat; made once for each language, as making one is slow. */
export function chatCalendar(locale = "zh-CN"): ChatCalendar {
  let calendar = calendars.get(locale);
  if (!calendar) {
    const day = { month: "long", day: "numeric" } as const;
    calendar = {
      time: new Intl.DateTimeFormat(locale, {
        hour: "2-digit",
        minute: "2-digit",
        hourCycle: "h23",
      }),
      day: new Intl.DateTimeFormat(locale, day),
      yearDay: new Intl.DateTimeFormat(locale, { ...day, year: "numeric" }),
    };
    calendars.set(locale, calendar);
  }
  return calendar;
}

export interface LoadedChatDays {
  /** Local midnights. */
  readonly activeDays: ReadonlySet<number>;
  readonly minLoadedDay: number | undefined;
}

/** The days that have loaded messages. `dayRows` tells where the day rows of a timeline are. */
export function loadedChatDays(
  rows: readonly TimedMessage[],
  dayRows?: readonly number[],
): LoadedChatDays {
  const activeDays = new Set<number>();
  let day = { start: 0, end: 0 };
  if (dayRows) {
    for (const index of dayRows) {
      const row = rows[index];
      if (row) activeDays.add(row.sentAtMs);
    }
  } else {
    for (const row of rows) {
      const time = shownTime(row);
      if (time >= day.start && time < day.end) continue;
      day = localDayBounds(time);
      activeDays.add(day.start);
    }
  }
  let minLoadedDay: number | undefined;
  for (const start of activeDays) {
    if (minLoadedDay === undefined || start < minLoadedDay) minLoadedDay = start;
  }
  return { activeDays, minLoadedDay };
}

export interface RowExtent {
  readonly y: number;
  readonly height: number;
}

/** Whether a notice row lies under the date that stays at the top. `notices` ascend with their places. */
export function stickyDateCoversNotice(
  date: RowExtent,
  offset: number,
  notices: readonly number[],
  layout: (index: number) => RowExtent | undefined,
): boolean {
  const top = offset + date.y;
  const bottom = top + date.height;
  const overlaps = (row: RowExtent) => row.y < bottom && row.y + row.height > top;
  let low = 0;
  let high = notices.length;
  while (low < high) {
    const middle = low + ((high - low) >> 1);
    const row = layout(notices[middle] as number);
    if (!row) {
      return notices.some((index) => {
        const other = layout(index);
        return other !== undefined && overlaps(other);
      });
    }
    if (overlaps(row)) return true;
    if (row.y + row.height <= top) low = middle + 1;
    else high = middle;
  }
  return false;
}

/** The day's message with the lowest sequence. `sorted` messages are in the order of their days. */
export function firstMessageOnDay(
  messages: readonly ChatMessage[],
  dayStart: number,
  sorted: boolean,
): ChatMessage | undefined {
  const { end } = localDayBounds(dayStart);
  const place = (message: ChatMessage) => message.sequence ?? Number.POSITIVE_INFINITY;
  let first: ChatMessage | undefined;
  // No message shows a later time than the one that sorts it.
  const start = sorted ? historyInsertionIndex(messages, dayStart) : 0;
  for (let index = start; index < messages.length; index += 1) {
    const message = messages[index] as ChatMessage;
    if (shownTime(message) >= end) {
      if (sorted) break;
      continue;
    }
    if (shownTime(message) < dayStart) continue;
    if (!first || place(message) < place(first)) first = message;
  }
  return first;
}
