import { SideTable } from "../../../lib/sideTable";

/**
 * One row of the earlier list is gone and one of the later list is new; the others keep their order.
 * Equal indices replace a row where it stands.
 */
export interface ChatRowMove {
  readonly from?: number | undefined;
  readonly to?: number | undefined;
  readonly count?: undefined;
}
export interface ChatRowInsertion {
  readonly from?: undefined;
  readonly to: number;
  readonly count: number;
}
export type ChatRowChange = ChatRowMove | ChatRowInsertion;

/** How a list of rows, or of their keys, follows from the one before. */
export const chatRowChanges = new SideTable<readonly unknown[], ChatRowChange>();

/** Applies a move to a copy of the earlier list. */
export function moveRow<Item>(items: Item[], { from, to }: ChatRowMove, item?: Item): void {
  if (from !== undefined && from === to) {
    items[from] = item as Item;
    return;
  }
  if (from !== undefined) items.splice(from, 1);
  if (to !== undefined) items.splice(to, 0, item as Item);
}

/** The list after a move, with the record of it. */
export function movedRows<Item>(
  items: readonly Item[],
  move: ChatRowMove,
  item?: Item,
): readonly Item[] {
  const next = [...items];
  moveRow(next, move, item);
  return withRowChange(items, next, move);
}

export function withRowChange<Item>(
  previous: readonly Item[],
  next: readonly Item[],
  change: ChatRowChange,
) {
  chatRowChanges.set(previous, next, change);
  return next;
}
