import type { ChatMessage } from "../chatMessage";
import type { HistoryRows } from "./historyLog";
import { historyOrder } from "./historyOrder";

/** 1 when the rows come strictly oldest first, -1 strictly newest first, 0 neither. */
export function historyPageDirection(page: HistoryRows): 1 | 0 | -1 {
  const [first, last] = [page[0], page.at(-1)];
  if (!first || !last || page.length < 2) return 1;
  const direction = first.sentAtMs > last.sentAtMs ? -1 : 1;
  const strict = page.every((row, index) => {
    const before = page[index - 1];
    return !before || (row.sentAtMs - before.sentAtMs) * direction > 0;
  });
  return strict ? direction : 0;
}

/** The page in history order; undefined when its rows of the same time have no reliable order. */
export function orderedHistoryPage(page: HistoryRows): HistoryRows | undefined {
  const direction = historyPageDirection(page);
  if (direction === 1) return page;
  if (direction === -1) return [...page].reverse();
  const sorted = [...page].sort(historyOrder);
  const unreliable = sorted.some((row, index) => {
    const before = sorted[index - 1];
    return before?.sentAtMs === row.sentAtMs && mixesSequences(before, row);
  });
  return unreliable ? undefined : sorted;
}

/** The order within one time is only consistent when all its messages have a sequence, or none. */
function mixesSequences(a: ChatMessage, b: ChatMessage): boolean {
  return (a.sequence === undefined) !== (b.sequence === undefined);
}

/** Whether a row sent at the very moment of the last ones goes after all of them. */
export function followsTiedTail(history: HistoryRows, row: ChatMessage): boolean {
  if (history.at(-1)?.sentAtMs !== row.sentAtMs) return false;
  for (let index = history.length - 1; index >= 0; index -= 1) {
    const tied = history[index] as ChatMessage;
    if (tied.sentAtMs !== row.sentAtMs) return true;
    if (mixesSequences(tied, row) || historyOrder(tied, row) > 0) return false;
  }
  return true;
}
