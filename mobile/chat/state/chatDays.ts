import { localDayBounds } from "../../../core/i18n/messageTime";
import { shownTime } from "../../../core/messages/chatMessage";
import { type ChatItem, type ChatTimelineRow, isFriendNotice } from "./rowKinds";

export interface ChatDays {
  readonly rows: readonly ChatTimelineRow[];
  /** The indices of the day rows, ascending. */
  readonly stickyHeaderIndices: readonly number[];
  /** The indices of the notices that two people became contacts, ascending. */
  readonly friendNoticeIndices: readonly number[];
  /** Every day has one row, and the days ascend. */
  readonly chronologicalDays: boolean;
}

/** Puts a day row before each run of messages of one local day. */
export function groupChatDays(items: readonly ChatItem[]): ChatDays {
  const rows: ChatTimelineRow[] = [];
  const stickyHeaderIndices: number[] = [];
  const friendNoticeIndices: number[] = [];
  const runs = new Map<number, number>();
  let chronologicalDays = true;
  let day = { start: 0, end: 0 };
  for (const item of items) {
    const time = shownTime(item);
    if (time < day.start || time >= day.end) {
      if (rows.length > 0 && time < day.start) chronologicalDays = false;
      day = localDayBounds(time);
      const run = runs.get(day.start) ?? 0;
      runs.set(day.start, run + 1);
      stickyHeaderIndices.push(rows.length);
      // The run keeps the keys of a day apart that comes back.
      rows.push({ kind: "day", clientMsgId: `day:${day.start}:${run}`, sentAtMs: day.start });
    }
    if (isFriendNotice(item)) friendNoticeIndices.push(rows.length);
    rows.push(item);
  }
  return { rows, stickyHeaderIndices, friendNoticeIndices, chronologicalDays };
}

/** The row index of a message, given the indices of the day rows. */
export function cellForMessageIndex(days: readonly number[], messageIndex: number): number {
  return messageIndex + countDays(days, (row, day) => row - day <= messageIndex);
}

/** The index of the message in a row; -1 for a day row. */
export function messageIndexForCell(days: readonly number[], rowIndex: number): number {
  const before = countDays(days, (row) => row < rowIndex);
  return days[before] === rowIndex ? -1 : rowIndex - before;
}

/** How many days from the first on pass a test that only ever turns from true to false. */
function countDays(
  days: readonly number[],
  passes: (rowIndex: number, day: number) => boolean,
): number {
  let low = 0;
  let high = days.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (passes(days[middle] as number, middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}
