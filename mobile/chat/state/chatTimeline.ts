import { localDayBounds } from "../../../core/i18n/messageTime";
import { type ChatMessage, shownTime } from "../../../core/messages/chatMessage";
import {
  type ChatMessageChangeRange,
  chatMessageChangeRange,
} from "../../../core/messages/history/selectChatMessages";
import { type ChatDays, cellForMessageIndex, groupChatDays } from "./chatDays";
import { type ChatItem, type ChatTimelineRow, isFriendNotice, isMessageRow } from "./rowKinds";

export interface ChatTimeline extends ChatDays {
  /** The very list that the rows were made of. */
  readonly messages: readonly ChatItem[];
  /** Rows put in front since all rows were last made anew. */
  readonly prependedRows: number;
  /** Holds the timeline that this one only grew from. Weak, or each one would keep all before it. */
  readonly joinedFrom?: WeakSet<ChatTimeline>;
}

export type SameLayout = (before: ChatItem, after: ChatItem) => boolean;

/**
 * Turns successive message lists of one chat into rows, and does as little as each change allows: rows
 * are replaced in place, a page is joined to an end, and only what fits neither is grouped anew.
 */
export function createChatTimeline(
  sameLayout: SameLayout = () => false,
): (messages: readonly ChatItem[]) => ChatTimeline {
  let timeline: ChatTimeline = { ...groupChatDays([]), messages: [], prependedRows: 0 };
  let lastDay = { start: 0, end: 0 };
  const followLastDay = (messages: readonly ChatItem[]) => {
    const last = messages.at(-1);
    if (last) lastDay = localDayBounds(shownTime(last));
  };
  return (messages) => {
    if (messages === timeline.messages) return timeline;
    const change = findChange(timeline.messages, messages);
    if (change.start === messages.length && change.start === timeline.messages.length) {
      return timeline;
    }
    const isInLastDay = (item: ChatItem) =>
      shownTime(item) >= lastDay.start && shownTime(item) < lastDay.end;
    if (canPatch(timeline, messages, change, isInLastDay)) {
      timeline = patch(timeline, messages, change, sameLayout);
      return timeline;
    }
    const joined = join(timeline, messages, change);
    timeline = joined ?? { ...groupChatDays(messages), messages, prependedRows: 0 };
    if (!joined || !change.prepended) followLastDay(messages);
    return timeline;
  };
}

/** The height of rows that fit the space they have; 0 when they fill it. */
export function fittingRowsHeight(rowsHeight: number, availableHeight: number): number {
  return rowsHeight > 0 && rowsHeight <= availableHeight + 1 ? rowsHeight : 0;
}

function findChange(
  before: readonly ChatItem[],
  after: readonly ChatItem[],
): ChatMessageChangeRange {
  // A list with an upload row was not made by the history, so it has no record either.
  const known = chatMessageChangeRange(
    before as readonly ChatMessage[],
    after as readonly ChatMessage[],
  );
  if (known) return known;
  let start = 0;
  while (start < before.length && start < after.length && before[start] === after[start]) {
    start += 1;
  }
  return { start, end: after.length };
}

function* changedIndices({ start, end, indices }: ChatMessageChangeRange): Generator<number> {
  if (indices) yield* indices;
  else for (let index = start; index < end; index += 1) yield index;
}

/** True when every changed message stays in its row, and every new one follows in the last day. */
function canPatch(
  { messages: before }: ChatTimeline,
  after: readonly ChatItem[],
  change: ChatMessageChangeRange,
  isInLastDay: (item: ChatItem) => boolean,
): boolean {
  if (change.prepended || before.length === 0 || after.length < before.length) return false;
  for (const index of changedIndices(change)) {
    const [old, next] = [before[index], after[index] as ChatItem];
    if (old === next) continue;
    const staysAtEnd = index >= before.length - 1 && isInLastDay(next);
    if (old) {
      if (isMessageRow(old) && old.clientMsgId !== next.clientMsgId) return false;
      if (shownTime(old) !== shownTime(next) && !staysAtEnd) return false;
      if (isFriendNotice(old) !== isFriendNotice(next)) return false;
    } else if (!staysAtEnd || isFriendNotice(next)) {
      return false;
    }
  }
  return true;
}

function patch(
  timeline: ChatTimeline,
  messages: readonly ChatItem[],
  change: ChatMessageChangeRange,
  sameLayout: SameLayout,
): ChatTimeline {
  const { messages: before, stickyHeaderIndices } = timeline;
  let rows: ChatTimelineRow[] | undefined;
  for (const index of changedIndices(change)) {
    const [old, next] = [before[index], messages[index] as ChatItem];
    if (!old) break;
    if (old === next || (old.sentAtMs === next.sentAtMs && sameLayout(old, next))) continue;
    rows ??= [...timeline.rows];
    rows[cellForMessageIndex(stickyHeaderIndices, index)] = next;
  }
  const { joinedFrom: _joined, ...kept } = timeline;
  const patched = rows ?? timeline.rows;
  const added = messages.slice(before.length);
  return { ...kept, rows: added.length > 0 ? patched.concat(added) : patched, messages };
}

/** Adds an older or a newer page to the rows; undefined when their days overlap. */
function join(
  timeline: ChatTimeline,
  messages: readonly ChatItem[],
  { start, end, prepended }: ChatMessageChangeRange,
): ChatTimeline | undefined {
  const { messages: before } = timeline;
  if (!timeline.chronologicalDays || before.length === 0 || messages.length <= before.length) {
    return undefined;
  }
  if (!prepended && start !== before.length) return undefined;

  const added = groupChatDays(prepended ? messages.slice(0, end) : messages.slice(start));
  const [upper, lower] = prepended ? [added, timeline] : [timeline, added];
  const upperDay = upper.rows[upper.stickyHeaderIndices.at(-1) as number];
  const [lowerDay] = lower.rows;
  if (!added.chronologicalDays || !upperDay || !lowerDay) return undefined;
  if (upperDay.sentAtMs > lowerDay.sentAtMs) return undefined;

  const sharesDay = upperDay.sentAtMs === lowerDay.sentAtMs;
  const lowerRows = sharesDay ? lower.rows.slice(1) : lower.rows;
  const lowerDays = sharesDay ? lower.stickyHeaderIndices.slice(1) : lower.stickyHeaderIndices;
  const offset = upper.rows.length - (sharesDay ? 1 : 0);
  const rows = upper.rows.concat(lowerRows);
  // The day that goes on keeps the row that the list already shows.
  if (sharesDay && prepended) rows[upper.stickyHeaderIndices.at(-1) as number] = lowerDay;
  return {
    rows,
    stickyHeaderIndices: append(upper.stickyHeaderIndices, lowerDays, offset),
    friendNoticeIndices: append(upper.friendNoticeIndices, lower.friendNoticeIndices, offset),
    chronologicalDays: true,
    messages,
    prependedRows: timeline.prependedRows + (prepended ? offset : 0),
    joinedFrom: new WeakSet([timeline]),
  };
}

function append(
  indices: readonly number[],
  more: readonly number[],
  offset: number,
): readonly number[] {
  return more.length === 0 ? indices : [...indices, ...more.map((index) => index + offset)];
}
