import type { ChatMessage } from "../chatMessage";
import { sameRecipient } from "../recipient";
import {
  addHistoryKeys,
  dropHistoryFacts,
  type HistoryRowIndex,
  hasOnlyNewKeys,
  historyRowMap,
  startHistoryFacts,
  transferHistoryIndex,
} from "./historyIndex";
import { type HistoryRows, rememberHistoryChange } from "./historyLog";
import { historyInsertionIndex, historyOrder, historyRowIndex } from "./historyOrder";
import { followsTiedTail } from "./historyPageOrder";
import { mergeMessage, sameReplay } from "./mergeMessage";
import { messageClientKey, messageServerKey } from "./messageKeys";

/** Turns the account's own unconfirmed row into its confirmed copy, where the row stands. */
export function confirmPendingRow(
  history: HistoryRows,
  incoming: ChatMessage,
  rows: HistoryRowIndex,
): HistoryRows | undefined {
  const serverKey = messageServerKey(incoming);
  if (incoming.status !== "server-confirmed" || serverKey === undefined) return undefined;
  const pending = rows.get(messageClientKey(incoming));
  if (!pending || !isUnconfirmedCopy(pending, incoming) || rows.has(serverKey)) return undefined;
  const index = historyRowIndex(history, pending, pending.sentAtMs);
  if (history[index] !== pending) return undefined;

  const [before, after] = [history[index - 1], history[index + 1]];
  const moved = incoming.sentAtMs !== pending.sentAtMs;
  if (moved) {
    if (before && before.sentAtMs >= incoming.sentAtMs) return undefined;
    if (after && after.sentAtMs <= incoming.sentAtMs) return undefined;
  }
  const merged = mergeMessage(pending, incoming);
  if (merged.serverMsgId !== incoming.serverMsgId) return undefined;
  const tied = before?.sentAtMs === pending.sentAtMs || after?.sentAtMs === pending.sentAtMs;
  if (tied && (moved || merged.sequence !== pending.sequence)) return undefined;

  const next = [...history];
  next[index] = merged;
  rememberHistoryChange(history, next, { replacements: new Map([[index, merged]]) });
  transferHistoryIndex(history, next);
  addHistoryKeys(rows, [merged]);
  return next;
}

function isUnconfirmedCopy(row: ChatMessage, confirmed: ChatMessage): boolean {
  return (
    !row.serverMsgId &&
    row.status !== "server-confirmed" &&
    row.kind === confirmed.kind &&
    row.senderId === confirmed.senderId &&
    sameRecipient(row.recipient, confirmed.recipient)
  );
}

/** Puts an ordered page of new messages before or after the whole history. */
export function joinHistoryPage(history: HistoryRows, page: HistoryRows): HistoryRows | undefined {
  const [first, last] = [page[0], page.at(-1)];
  const [oldest, newest] = [history[0], history.at(-1)];
  if (!first || !last || !oldest || !newest) return undefined;
  const before = last.sentAtMs < oldest.sentAtMs;
  const after = first.sentAtMs > newest.sentAtMs || followsTiedTail(history, first);
  if (!before && !after) return undefined;
  if (!hasOnlyNewKeys(historyRowMap(history), page)) return undefined;
  return insertHistoryRows(history, page, before ? 0 : history.length);
}

export function insertHistoryRows(
  history: HistoryRows,
  rows: HistoryRows,
  start: number,
): HistoryRows {
  const next =
    start === history.length
      ? history.concat(rows)
      : history.slice(0, start).concat(rows, history.slice(start));
  if (!Number.isInteger(start) || start < 0 || start > history.length) {
    dropHistoryFacts(history);
    startHistoryFacts(next);
    return next;
  }
  rememberHistoryChange(history, next, { start, count: rows.length });
  const index = transferHistoryIndex(history, next);
  if (index) addHistoryKeys(index, rows);
  return next;
}

/** Inserts an ordered page whose new rows fall into one gap; its other rows must be known and unchanged. */
export function mergeGapPage(history: HistoryRows, page: HistoryRows): HistoryRows | undefined {
  const first = page[0];
  if (!first) return history;
  let position = historyInsertionIndex(history, first.sentAtMs);
  let gap: number | undefined;
  const added: ChatMessage[] = [];
  for (const row of page) {
    const { sentAtMs } = row;
    if ((history[position]?.sentAtMs ?? sentAtMs) < sentAtMs) {
      position = historyInsertionIndex(history, sentAtMs);
    }
    const present = history[position];
    if (present?.sentAtMs === sentAtMs) {
      if (history[position + 1]?.sentAtMs === sentAtMs) return undefined;
      if (!isReplay(present, row)) return undefined;
      position += 1;
      continue;
    }
    gap ??= position;
    if (gap !== position) return undefined;
    // A page may carry a known row without the sequence that orders it among those of its moment.
    const before = history[position - 1];
    if (before?.sentAtMs === sentAtMs && historyOrder(before, row) > 0) return undefined;
    added.push(row);
  }
  if (gap === undefined) return history;
  if (!hasOnlyNewKeys(historyRowMap(history), added)) return undefined;
  return insertHistoryRows(history, added, gap);
}

function isReplay(row: ChatMessage, copy: ChatMessage): boolean {
  if (row === copy) return true;
  return (
    row.scopeKey === copy.scopeKey &&
    row.conversationId === copy.conversationId &&
    row.clientMsgId === copy.clientMsgId &&
    row.serverMsgId === copy.serverMsgId &&
    sameReplay(row, mergeMessage(row, copy))
  );
}
