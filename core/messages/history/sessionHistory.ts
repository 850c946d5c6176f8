import type { ChatMessage } from "../chatMessage";
import { keepEditedTexts } from "./editedTexts";
import type { HistoryPlacement } from "./HistoryWorker";
import {
  addHistoryKeys,
  dropHistoryFacts,
  historyFacts,
  historyRowMap,
  removeHistoryKeys,
  startHistoryFacts,
  transferHistoryIndex,
} from "./historyIndex";
import { type HistoryRows, rememberHistoryChange } from "./historyLog";
import { type HistoryRowCache, historyRowIndex, mergeNormalizedMessages } from "./historyOrder";
import { orderedHistoryPage } from "./historyPageOrder";
import {
  confirmPendingRow,
  insertHistoryRows,
  joinHistoryPage,
  mergeGapPage,
} from "./historyPages";
import { mergeMessage, sameReplay } from "./mergeMessage";
import { clientKey, type MessageKey } from "./messageKeys";

/** True when the list is in history order, each message once, and no newer list was made from it. */
export function isCanonicalHistory(history: HistoryRows): boolean {
  return history.length === 0 || historyFacts(history)?.canonical === true;
}

export function hasHistoryRowIndex(history: HistoryRows): boolean {
  return isCanonicalHistory(history) && historyFacts(history)?.rows !== undefined;
}

/** Adds a page of messages to the history. Every common page costs a copy; any other is sorted in. */
export function mergeSessionHistory(history: HistoryRows, page: HistoryRows): HistoryRows {
  if (isCanonicalHistory(history)) {
    if (page.length === 0) return history;
    const merged = history.length > 0 && mergeOrderedPage(history, page);
    if (merged) return merged;
  }
  const next = mergeNormalizedMessages(history, page);
  dropHistoryFacts(history);
  startHistoryFacts(next);
  return next;
}

/** The cheap ways, for a page that fits one of them. */
function mergeOrderedPage(history: HistoryRows, page: HistoryRows): HistoryRows | undefined {
  const ordered = orderedHistoryPage(page);
  if (!ordered) return undefined;
  const rows = historyFacts(history)?.rows;
  const only = ordered.length === 1 ? ordered[0] : undefined;
  return (
    (rows && only && confirmPendingRow(history, only, rows)) ??
    joinHistoryPage(history, ordered) ??
    mergeGapPage(history, ordered)
  );
}

/** Applies updates of rows that the history holds; undefined when one is missing or would move. */
export function mergeKnownHistoryRows(
  history: HistoryRows,
  updates: HistoryRows,
): HistoryRows | undefined {
  const [first, last] = [history[0], history.at(-1)];
  if (!first || !last || updates.length === 0 || !isCanonicalHistory(history)) return undefined;
  const cache: HistoryRowCache | undefined = updates.length > 1 ? new Map() : undefined;
  const replacements = new Map<number, ChatMessage>();
  for (const update of updates) {
    const { sentAtMs } = update;
    if (sentAtMs < first.sentAtMs || sentAtMs > last.sentAtMs) return undefined;
    const index = historyRowIndex(history, update, sentAtMs, cache);
    const row = history[index];
    if (!row || row.serverMsgId !== update.serverMsgId) return undefined;
    const merged = mergeMessage(replacements.get(index) ?? row, update);
    const tied =
      history[index - 1]?.sentAtMs === sentAtMs || history[index + 1]?.sentAtMs === sentAtMs;
    if (tied && merged.sequence !== row.sequence) return undefined;
    if (sameReplay(row, merged)) replacements.delete(index);
    else replacements.set(index, merged);
  }
  return replacements.size === 0 ? history : replaceHistoryRows(history, replacements);
}

function replaceHistoryRows(
  history: HistoryRows,
  replacements: ReadonlyMap<number, ChatMessage>,
): HistoryRows {
  const next = [...history];
  for (const [index, row] of replacements) next[index] = row;
  rememberHistoryChange(history, next, { replacements });
  const rows = transferHistoryIndex(history, next);
  if (rows) addHistoryKeys(rows, replacements.values());
  return next;
}

/** Rewrites or drops rows: the function gives the row itself, another one, or undefined. */
export function projectHistoryRows(
  history: HistoryRows,
  project: (row: ChatMessage) => ChatMessage | undefined,
): HistoryRows {
  const next: ChatMessage[] = [];
  const dropped: ChatMessage[] = [];
  const replacements = new Map<number, ChatMessage>();
  let keepsIdentity = true;
  history.forEach((row, index) => {
    const projected = project(row);
    if (!projected) {
      dropped.push(row);
      return;
    }
    next.push(projected);
    if (projected === row) return;
    replacements.set(index, projected);
    keepsIdentity &&= samePlaceAndIdentity(row, projected);
  });
  if (dropped.length === 0 && replacements.size === 0) return history;
  if (!keepsIdentity) return next;

  if (dropped.length === 0) rememberHistoryChange(history, next, { replacements });
  else if (replacements.size === 0) keepEditedTexts(history, dropped, next);
  if (isCanonicalHistory(history)) {
    const rows = transferHistoryIndex(history, next);
    if (rows) {
      removeHistoryKeys(rows, dropped);
      addHistoryKeys(rows, replacements.values());
    }
  }
  return next;
}

function samePlaceAndIdentity(a: ChatMessage, b: ChatMessage): boolean {
  return (
    a.scopeKey === b.scopeKey &&
    a.conversationId === b.conversationId &&
    a.clientMsgId === b.clientMsgId &&
    a.serverMsgId === b.serverMsgId &&
    a.sentAtMs === b.sentAtMs &&
    a.sequence === b.sequence
  );
}

export function findHistoryMessage(
  history: HistoryRows,
  reference: MessageKey & { readonly sentAtMs?: number | undefined },
): ChatMessage | undefined {
  if (history.length === 0) return undefined;
  const { sentAtMs } = reference;
  if (sentAtMs !== undefined && isCanonicalHistory(history) && !hasHistoryRowIndex(history)) {
    const row = history[historyRowIndex(history, reference, sentAtMs)];
    if (row) return row;
  }
  return historyRowMap(history).get(clientKey(reference));
}

/** Puts a page where the history worker planned it. The plan is trusted. */
export function applyHistoryPlacement(
  history: HistoryRows,
  page: HistoryRows,
  placement: HistoryPlacement,
): HistoryRows {
  const rows = placement.reverse ? [...page].reverse() : page;
  const next = insertHistoryRows(history, rows, placement.index);
  placement.remember(next);
  return next;
}
