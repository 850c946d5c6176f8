import type { ChatMessage } from "../../../core/messages/chatMessage";
import {
  type ChatMessageChangeRange,
  chatMessageChangeRange,
} from "../../../core/messages/history/selectChatMessages";
import { cellForMessageIndex, messageIndexForCell } from "./chatDays";
import type { ChatTimeline } from "./chatTimeline";
import type { ChatItem, ChatTimelineRow } from "./rowKinds";

/** Follows the message that one row view shows. */
export interface ChatCell {
  readonly get: () => ChatItem;
  readonly subscribe: (listener: () => void) => () => void;
}

/** Tells a row view what its message is now, so that a receipt redraws no list. */
export interface ChatCellSource {
  /** Called before the rows of a new timeline are painted. */
  readonly commit: (timeline: ChatTimeline) => void;
  /** `position` is the row's index less the timeline's `prependedRows`: older rows that come leave it as it is. */
  readonly at: (position: number, row: ChatItem) => ChatCell;
  /** A query for the messages in the rows just above an index that pass a test, the nearest first. */
  readonly lookBehind: (
    span: number,
    accepts: (row: ChatTimelineRow) => boolean,
  ) => (anchor: number) => readonly ChatItem[];
}

export function createChatCellSource(): ChatCellSource {
  let committed: ChatTimeline | undefined;
  let rowsVersion = 0;
  const checks = new Map<number, Set<() => void>>();

  const notify = (position: number) => {
    for (const check of [...(checks.get(position) ?? [])]) check();
  };

  return {
    commit(next) {
      const previous = committed;
      if (next === previous) return;
      if (previous?.rows !== next.rows) rowsVersion += 1;
      committed = next;
      if (previous && next.joinedFrom?.has(previous)) return;
      const changed = previous && changedCells(previous, next, checks.size);
      for (const position of changed ?? [...checks.keys()]) notify(position);
    },

    at(position, row) {
      let days: readonly number[] | undefined;
      let messageIndex = -1;
      const get = (): ChatItem => {
        if (!committed) return row;
        const index = position + committed.prependedRows;
        // The list has not drawn this view for the committed rows yet.
        if (committed.rows[index] !== row) return row;
        if (days !== committed.stickyHeaderIndices) {
          days = committed.stickyHeaderIndices;
          messageIndex = messageIndexForCell(days, index);
        }
        return committed.messages[messageIndex] ?? row;
      };
      return {
        get,
        subscribe(listener) {
          let shown = get();
          const check = () => {
            const current = get();
            if (current === shown) return;
            shown = current;
            listener();
          };
          const cell = checks.get(position) ?? new Set();
          checks.set(position, cell.add(check));
          return () => {
            cell.delete(check);
            if (cell.size === 0 && checks.get(position) === cell) checks.delete(position);
          };
        },
      };
    },

    lookBehind(span, accepts) {
      let version = -1;
      let [low, high] = [0, 0];
      let found: number[] = [];
      let result: readonly ChatItem[] = [];
      return (anchor) => {
        if (!committed) return [];
        const { rows, messages, stickyHeaderIndices } = committed;
        const from = Math.max(0, anchor - span);
        const to = Math.max(from, Math.min(anchor, rows.length));
        if (version !== rowsVersion || from >= high || to <= low) {
          version = rowsVersion;
          found = [];
          low = to;
          high = to;
        }
        found = found.filter((index) => index >= from && index < to);
        const test = (index: number) => accepts(rows[index] as ChatTimelineRow);
        for (let index = high; index < to; index += 1) if (test(index)) found.unshift(index);
        for (let index = low - 1; index >= from; index -= 1) if (test(index)) found.push(index);
        [low, high] = [from, to];
        const next = found.flatMap(
          (index) => messages[messageIndexForCell(stickyHeaderIndices, index)] ?? [],
        );
        const isSame =
          next.length === result.length && next.every((item, place) => item === result[place]);
        if (!isSame) result = next;
        return result;
      };
    },
  };
}

/** The positions of the cells whose messages changed; undefined when all have to look. */
function changedCells(
  previous: ChatTimeline,
  next: ChatTimeline,
  observed: number,
): readonly number[] | undefined {
  const change: ChatMessageChangeRange | undefined = chatMessageChangeRange(
    previous.messages as readonly ChatMessage[],
    next.messages as readonly ChatMessage[],
  );
  const days = next.stickyHeaderIndices;
  if (!change || change.prepended || days !== previous.stickyHeaderIndices) return undefined;
  const limit = Math.min(change.end, previous.messages.length);
  if (change.start >= limit) return [];
  const count = change.indices?.length ?? limit - change.start;
  if (count > observed) return undefined;
  const indices =
    change.indices ?? Array.from({ length: count }, (_, offset) => change.start + offset);
  return indices.map((index) => cellForMessageIndex(days, index) - next.prependedRows);
}
