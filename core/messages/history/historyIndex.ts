import type { ChatMessage } from "../chatMessage";
import type { HistoryRows } from "./historyLog";
import { messageClientKey, messageServerKey } from "./messageKeys";

/** Every row under its client key and its server key. */
export type HistoryRowIndex = Map<string, ChatMessage>;

interface HistoryFacts {
  canonical: boolean;
  rows?: HistoryRowIndex;
}

/**
 * Of lists that were made from one another only the newest one has an index: the index is changed in place,
 * so it would be wrong for the older ones.
 */
const facts = new WeakMap<HistoryRows, HistoryFacts>();

export function historyFacts(history: HistoryRows): Readonly<HistoryFacts> | undefined {
  return facts.get(history);
}

export function startHistoryFacts(history: HistoryRows): void {
  facts.set(history, { canonical: true });
}

export function dropHistoryFacts(history: HistoryRows): void {
  facts.delete(history);
}

/** Moves the facts to a list derived from this one, and gives the index if there is one. */
export function transferHistoryIndex(
  previous: HistoryRows,
  next: HistoryRows,
): HistoryRowIndex | undefined {
  const known = facts.get(previous) ?? { canonical: true };
  facts.delete(previous);
  known.canonical = true;
  facts.set(next, known);
  return known.rows;
}

/** The index of a list, built when it is first needed. */
export function historyRowMap(history: HistoryRows): HistoryRowIndex {
  const known = facts.get(history) ?? { canonical: history.length === 0 };
  if (!known.rows) {
    known.rows = new Map();
    addHistoryKeys(known.rows, history, !known.canonical);
    facts.set(history, known);
  }
  return known.rows;
}

export function addHistoryKeys(
  index: HistoryRowIndex,
  rows: Iterable<ChatMessage>,
  keepFirst = false,
): void {
  for (const row of rows) {
    const client = messageClientKey(row);
    const server = messageServerKey(row);
    if (!keepFirst || !index.has(client)) index.set(client, row);
    if (server !== undefined && !(keepFirst && index.has(server))) index.set(server, row);
  }
}

export function removeHistoryKeys(index: HistoryRowIndex, rows: Iterable<ChatMessage>): void {
  for (const row of rows) {
    index.delete(messageClientKey(row));
    const server = messageServerKey(row);
    if (server !== undefined) index.delete(server);
  }
}

/** True when no row has a key that the index or an earlier row has. */
export function hasOnlyNewKeys(index: HistoryRowIndex, rows: HistoryRows): boolean {
  const seen = new Set<string>();
  for (const row of rows) {
    for (const key of [messageClientKey(row), messageServerKey(row)]) {
      if (key === undefined) continue;
      if (index.has(key) || seen.has(key)) return false;
      seen.add(key);
    }
  }
  return true;
}
