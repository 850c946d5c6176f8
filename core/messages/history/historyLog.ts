import { SideTable } from "../../../lib/sideTable";
import type { ChatMessage } from "../chatMessage";
import { carryEditedTexts } from "./editedTexts";

export type HistoryRows = readonly ChatMessage[];

export interface HistoryInsertion {
  readonly start: number;
  readonly count: number;
}
export interface HistoryReplacements {
  /** From the index of a row to the row that took its place. */
  readonly replacements: ReadonlyMap<number, ChatMessage>;
}
/** How a history follows from the one before it; every row that it does not name stayed as it was. */
export type HistoryChange = HistoryInsertion | HistoryReplacements;

/** Only changes from a list that someone has read are kept. */
const changes = new SideTable<HistoryRows, HistoryChange>();

/** A run of insertions at one end: they add up to one, also across lists that nobody read. */
interface AppendChain {
  readonly prepend: boolean;
  readonly bases: WeakSet<HistoryRows>;
}
const chains = new WeakMap<HistoryRows, AppendChain>();

export function observeHistory(history: HistoryRows): void {
  changes.watch(history);
}

export function rememberHistoryChange(
  previous: HistoryRows,
  next: HistoryRows,
  change: HistoryChange,
): void {
  const observed = changes.isWatched(previous);
  if (observed) changes.set(previous, next, change);
  if ("start" in change && (change.start === 0 || change.start === previous.length)) {
    extendChain(previous, next, change.start === 0, observed);
  }
  carryEditedTexts(previous, insertedOrReplaced(previous, next, change), next);
}

function extendChain(
  previous: HistoryRows,
  next: HistoryRows,
  prepend: boolean,
  observed: boolean,
): void {
  const attached = chains.get(previous);
  chains.delete(previous);
  let chain = attached?.prepend === prepend ? attached : undefined;
  if (observed) {
    chain ??= { prepend, bases: new WeakSet() };
    chain.bases.add(previous);
  }
  if (chain) chains.set(next, chain);
}

export function historyChange(previous: HistoryRows, next: HistoryRows): HistoryChange | undefined {
  const change = changes.get(previous, next);
  if (change) return change;
  const chain = chains.get(next);
  if (!chain?.bases.has(previous)) return undefined;
  return { start: chain.prepend ? 0 : previous.length, count: next.length - previous.length };
}

export type HistoryVisitor = (row: ChatMessage, replaced?: ChatMessage) => void;

/** Visits only what changed; false when that is not known, and the caller has to walk the list. */
export function visitHistoryChanges(
  previous: HistoryRows | undefined,
  next: HistoryRows,
  visit: HistoryVisitor,
  newestFirst = false,
): boolean {
  observeHistory(next);
  if (previous === next) return true;
  const change = previous && historyChange(previous, next);
  if (!change) return false;
  const changed = insertedOrReplaced(previous, next, change);
  if (newestFirst) changed.sort((a, b) => b.index - a.index);
  for (const { row, replaced } of changed) visit(row, replaced);
  return true;
}

export interface ChangedRow {
  readonly index: number;
  readonly row: ChatMessage;
  readonly replaced?: ChatMessage | undefined;
}

function insertedOrReplaced(
  previous: HistoryRows,
  next: HistoryRows,
  change: HistoryChange,
): ChangedRow[] {
  if ("replacements" in change) {
    return Array.from(change.replacements, ([index, row]) => ({
      index,
      row,
      replaced: previous[index],
    }));
  }
  return next
    .slice(change.start, change.start + change.count)
    .map((row, offset) => ({ index: change.start + offset, row }));
}
