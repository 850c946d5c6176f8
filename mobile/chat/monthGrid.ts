const DAYS_A_WEEK = 7;

/** Local midnight of the first day of the month that is `later` months away. */
export function monthStart(atMs: number, later = 0): number {
  const date = new Date(atMs);
  return new Date(date.getFullYear(), date.getMonth() + later, 1).getTime();
}

/** The weeks of a month, from Monday on, each day as its local midnight; days of other months are empty. */
export function monthGrid(month: number): readonly (readonly (number | undefined)[])[] {
  const first = new Date(month);
  const [year, index] = [first.getFullYear(), first.getMonth()];
  const days = new Date(year, index + 1, 0).getDate();
  const before = (first.getDay() + DAYS_A_WEEK - 1) % DAYS_A_WEEK;
  return Array.from({ length: Math.ceil((before + days) / DAYS_A_WEEK) }, (_, week) =>
    Array.from({ length: DAYS_A_WEEK }, (_, weekday) => {
      const day = week * DAYS_A_WEEK + weekday - before + 1;
      return day >= 1 && day <= days ? new Date(year, index, day).getTime() : undefined;
    }),
  );
}

interface PickerCalendar {
  readonly month: Intl.DateTimeFormat;
  readonly fullDay: Intl.DateTimeFormat;
  readonly weekday: Intl.DateTimeFormat;
}

const calendars = new Map<string, PickerCalendar>();

export function pickerCalendar(locale: string): PickerCalendar {
  let calendar = calendars.get(locale);
  if (!calendar) {
    const month = { year: "numeric", month: "long" } as const;
    calendar = {
      month: new Intl.DateTimeFormat(locale, month),
      fullDay: new Intl.DateTimeFormat(locale, { ...month, day: "numeric" }),
      weekday: new Intl.DateTimeFormat(locale, { weekday: "narrow" }),
    };
    calendars.set(locale, calendar);
  }
  return calendar;
}

/** From Monday to Sunday. */
export function weekdayNames(locale: string): readonly { day: number; name: string }[] {
  const { weekday } = pickerCalendar(locale);
  // 1 January 2024 was a Monday.
  return Array.from({ length: DAYS_A_WEEK }, (_, index) => ({
    day: index,
    name: weekday.format(new Date(2024, 0, index + 1)),
  }));
}
