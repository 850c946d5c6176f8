import type { ChatOrganizationFolder, ChatOrganizationTarget } from "../organizationRecords";
import type { ConversationSummary } from "./ConversationSummary";
import {
  type ChatListFilter,
  type FolderMembership,
  matchesChatListFilter,
} from "./chatListFilter";
import {
  type ChatRowChange,
  type ChatRowMove,
  chatRowChanges,
  movedRows,
  withRowChange,
} from "./chatRowChanges";

type Selector<Row, Result> = (rows: readonly Row[]) => Result;

/** Keeps the rows whose chat passes the filter. */
export function selectChatRowFilter<Row extends { readonly conversation: ConversationSummary }>(
  filter: ChatListFilter,
  lookup?: FolderMembership,
): Selector<Row, readonly Row[]> {
  const passes = (row: Row | undefined): row is Row =>
    row !== undefined && matchesChatListFilter(filter, row.conversation, lookup);
  let last: readonly Row[] | undefined;
  let result: readonly Row[] = [];

  const follow = (previous: readonly Row[], rows: readonly Row[]): readonly Row[] | undefined => {
    const change = chatRowChanges.get(previous, rows);
    if (!change) return undefined;
    if (change.count !== undefined) {
      if (change.to !== previous.length) return undefined;
      const added = rows.slice(change.to).filter(passes);
      if (added.length === 0) return result;
      return withRowChange(result, [...result, ...added], {
        to: result.length,
        count: added.length,
      });
    }
    return followMove(previous, rows, change);
  };

  const followMove = (
    previous: readonly Row[],
    rows: readonly Row[],
    { from, to }: ChatRowMove,
  ): readonly Row[] => {
    const old = from === undefined ? undefined : previous[from];
    const current = to === undefined ? undefined : rows[to];
    const oldIndex = passes(old) ? result.indexOf(old) : undefined;
    if (!passes(current)) {
      return oldIndex === undefined ? result : movedRows(result, { from: oldIndex });
    }
    if (from === to && oldIndex !== undefined) {
      return movedRows(result, { from: oldIndex, to: oldIndex }, current);
    }
    // It follows the nearest row before it that passes too.
    let before = (to ?? 0) - 1;
    while (before >= 0 && !passes(rows[before])) before -= 1;
    const neighbour = rows[before];
    let newIndex = neighbour === undefined ? 0 : result.indexOf(neighbour) + 1;
    if (oldIndex !== undefined && oldIndex < newIndex) newIndex -= 1;
    return movedRows(result, { from: oldIndex, to: newIndex }, current);
  };

  return (rows) => {
    if (rows !== last) {
      result = (last && follow(last, rows)) ?? rows.filter(passes);
      last = rows;
    }
    return result;
  };
}

export interface FolderRow {
  readonly kind: "folder";
  readonly folder: ChatOrganizationFolder;
}
export interface TargetRow {
  readonly kind: "target";
  readonly target: ChatOrganizationTarget;
}

/** Puts the folders before the rows, and folder members without a chat after them. */
export function selectChatRowsWithFolders<Row>(
  folders: readonly ChatOrganizationFolder[],
  targets: readonly ChatOrganizationTarget[] = [],
): Selector<Row, readonly (FolderRow | Row | TargetRow)[]> {
  if (folders.length === 0 && targets.length === 0) return (rows) => rows;
  const before = folders.map((folder): FolderRow => ({ kind: "folder", folder }));
  const after = targets.map((target): TargetRow => ({ kind: "target", target }));
  let last: readonly Row[] | undefined;
  let result: readonly (FolderRow | Row | TargetRow)[] = [];
  return (rows) => {
    if (rows === last) return result;
    const change = last && chatRowChanges.get(last, rows);
    const framed = [...before, ...rows, ...after];
    if (change) chatRowChanges.set(result, framed, shifted(change, before.length));
    last = rows;
    result = framed;
    return result;
  };
}

function shifted(change: ChatRowChange, by: number): ChatRowChange {
  if (change.count !== undefined) return { to: change.to + by, count: change.count };
  const { from, to } = change;
  return {
    from: from === undefined ? undefined : from + by,
    to: to === undefined ? undefined : to + by,
  };
}
