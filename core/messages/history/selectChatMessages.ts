import { SideTable } from "../../../lib/sideTable";
import type { ChatMessage } from "../chatMessage";
import {
  type HistoryChange,
  type HistoryInsertion,
  type HistoryReplacements,
  type HistoryRows,
  historyChange,
  observeHistory,
} from "./historyLog";
import { type HistoryRowCache, historyInsertionIndex, historyRowIndex } from "./historyOrder";

/** Which rows of a chat's new message list differ from the list before it. */
export interface ChatMessageChangeRange {
  readonly start: number;
  /** One past the last changed row. */
  readonly end: number;
  /** The changed rows, when not all from `start` to `end` changed. */
  readonly indices?: readonly number[];
  /** The rows up to `end` are new and stand before the old ones. */
  readonly prepended?: true;
}

const ranges = new SideTable<HistoryRows, ChatMessageChangeRange>();

export function chatMessageChangeRange(
  previous: HistoryRows,
  next: HistoryRows,
): ChatMessageChangeRange | undefined {
  return ranges.get(previous, next);
}

/** Gives the messages of one chat out of successive histories; the same list while none of them changed. */
export function selectChatMessages(conversationId: string): (history: HistoryRows) => HistoryRows {
  let lastHistory: HistoryRows | undefined;
  let rows: HistoryRows = [];
  return (history) => {
    if (history === lastHistory) return rows;
    const previous = lastHistory;
    const change = previous && historyChange(previous, history);
    lastHistory = history;
    observeHistory(history);
    rows =
      (change && changedChatRows(conversationId, rows, previous, history, change)) ??
      scanChatRows(conversationId, rows, history);
    return rows;
  };
}

function scanChatRows(
  conversationId: string,
  current: HistoryRows,
  history: HistoryRows,
): HistoryRows {
  let next: ChatMessage[] | undefined;
  let [count, first, last] = [0, 0, 0];
  for (const row of history) {
    if (row.conversationId !== conversationId) continue;
    if (current[count] !== row) {
      if (!next) {
        next = current.slice(0, count);
        first = count;
      }
      last = count;
    }
    next?.push(row);
    count += 1;
  }
  if (!next) return count === current.length ? current : current.slice(0, count);
  if (next.length >= current.length) ranges.set(current, next, { start: first, end: last + 1 });
  return next;
}

/** Applies a known change of the history to one chat's list; undefined when only a scan can tell. */
export function changedChatRows(
  conversationId: string,
  current: HistoryRows,
  previousHistory: HistoryRows,
  nextHistory: HistoryRows,
  change: HistoryChange,
): HistoryRows | undefined {
  return "replacements" in change
    ? replaceRows(conversationId, current, previousHistory, change)
    : insertRows(conversationId, current, previousHistory, nextHistory, change);
}

function replaceRows(
  conversationId: string,
  current: HistoryRows,
  previousHistory: HistoryRows,
  { replacements }: HistoryReplacements,
): HistoryRows | undefined {
  const cache: HistoryRowCache | undefined = replacements.size > 1 ? new Map() : undefined;
  const changed = new Map<number, ChatMessage>();
  for (const [index, row] of replacements) {
    const old = previousHistory[index];
    if (!old || old === row || row.conversationId !== conversationId) continue;
    const position = historyRowIndex(current, old, old.sentAtMs, cache);
    if (current[position] !== old) return undefined;
    changed.set(position, row);
  }
  if (changed.size === 0) return current;
  const next = [...current];
  for (const [position, row] of changed) next[position] = row;
  const indices = [...changed.keys()].sort((a, b) => a - b);
  const start = indices[0] as number;
  const end = (indices.at(-1) as number) + 1;
  const sparse = replacements.size > 1 && indices.length < end - start;
  ranges.set(current, next, sparse ? { start, end, indices } : { start, end });
  return next;
}

function insertRows(
  conversationId: string,
  current: HistoryRows,
  previousHistory: HistoryRows,
  nextHistory: HistoryRows,
  { start, count }: HistoryInsertion,
): HistoryRows | undefined {
  const added = nextHistory
    .slice(start, start + count)
    .filter((row) => row.conversationId === conversationId);
  const [firstAdded, lastAdded] = [added[0], added.at(-1)];
  if (!firstAdded || !lastAdded) return current;

  const point = insertionPoint(current, previousHistory, start);
  if (current.length === 0 || point === previousHistory.length) {
    const next = [...current, ...added];
    ranges.set(current, next, { start: current.length, end: next.length });
    return next;
  }
  if (point === 0) {
    const next = [...added, ...current];
    ranges.set(current, next, { start: 0, end: added.length, prepended: true });
    return next;
  }
  // Between rows of the same time, only their full order tells where the new ones go.
  const [before, after] = [previousHistory[point - 1], previousHistory[point]];
  if (!before || before.sentAtMs >= firstAdded.sentAtMs) return undefined;
  if (!after || after.sentAtMs <= lastAdded.sentAtMs) return undefined;
  const position = historyInsertionIndex(current, firstAdded.sentAtMs);
  const next = [...current.slice(0, position), ...added, ...current.slice(position)];
  ranges.set(current, next, { start: position, end: next.length });
  return next;
}

/** 0 or the history's length when all rows of the chat lie on one side of the insertion. */
function insertionPoint(current: HistoryRows, history: HistoryRows, start: number): number {
  const [first, last] = [current[0], current.at(-1)];
  if (!first || !last || start === 0 || start === history.length) return start;
  const firstIndex = historyRowIndex(history, first, first.sentAtMs);
  if (history[firstIndex] === first && firstIndex >= start) return 0;
  const lastIndex = historyRowIndex(history, last, last.sentAtMs);
  return history[lastIndex] === last && lastIndex < start ? history.length : start;
}
