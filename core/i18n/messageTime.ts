import { shownTime, type TimedMessage } from "../messages/chatMessage";

/** Local midnight before an instant and the next one; a day of a clock change is not 24 hours long. */
export interface DayBounds {
  readonly start: number;
  readonly end: number;
}

export function localDayBounds(atMs: number): DayBounds {
  const day = new Date(atMs);
  const start = day.setHours(0, 0, 0, 0);
  return { start, end: day.setHours(24) };
}

/** Hour and minute for an instant of today, month and day for any other. */
export function timeText(
  atMs: number | undefined,
  locale = "zh-CN",
  now: number = Date.now(),
): string {
  if (!atMs) return "";
  const { start, end } = todayBounds(now);
  const { time, date } = formattersOf(locale);
  return (atMs >= start && atMs < end ? time : date).format(atMs);
}

/** A formatter that writes a message's time once a day; keep it while the language stays the same. */
export function selectMessageTime(
  locale: string,
): (message: TimedMessage | undefined, now?: number) => string {
  const written = new WeakMap<TimedMessage, { at: number; day: number; text: string }>();
  return (message, now = Date.now()) => {
    const at = message && shownTime(message);
    if (!message || !at) return "";
    const day = todayBounds(now).start;
    const known = written.get(message);
    if (known?.day === day && known.at === at) return known.text;
    const text = timeText(at, locale, now);
    written.set(message, { at, day, text });
    return text;
  };
}

let today: DayBounds = { start: 0, end: 0 };

function todayBounds(now: number): DayBounds {
  if (now < today.start || now >= today.end) today = localDayBounds(now);
  return today;
}

interface TimeFormatters {
  readonly time: Intl.DateTimeFormat;
  readonly date: Intl.DateTimeFormat;
}

const formatters = new Map<string, TimeFormatters>();

function formattersOf(locale: string): TimeFormatters {
  let made = formatters.get(locale);
  if (!made) {
    made = {
      time: new Intl.DateTimeFormat(locale, { hour: "2-digit", minute: "2-digit" }),
      date: new Intl.DateTimeFormat(locale, { month: "numeric", day: "numeric" }),
    };
    formatters.set(locale, made);
  }
  return made;
}
