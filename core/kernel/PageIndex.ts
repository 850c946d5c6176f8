/** Gives the key by which an item of a paged list is known. */
export type KeyOf<Item> = (item: Item) => string | number;

/** The list that each merged list only appended to. Weak on both sides: a record keeps no list alive. */
const appendedTo = new WeakMap<readonly unknown[], WeakRef<readonly unknown[]>>();

/**
 * Merges the pages of one list by key. A present item is replaced in its place, a new one is appended; a list
 * once given out is never changed, and comes back itself when a page brought nothing new.
 */
export class PageIndex<Item> {
  #rows: readonly Item[] | undefined;
  readonly #positions = new Map<string | number, number>();

  merge(previous: readonly Item[], page: readonly Item[], keyOf: KeyOf<Item>): readonly Item[] {
    const base = previous === this.#rows ? previous : undefined;
    // Should a key function fail, the positions are of no use to the next merge.
    this.#rows = undefined;
    let result: Item[] | undefined;
    let isAppend = previous.length > 0;

    const add = (item: Item) => {
      const key = keyOf(item);
      const position = this.#positions.get(key);
      if (position !== undefined) {
        if ((result ?? base)?.[position] === item) return;
        if (position < previous.length) isAppend = false;
      }
      result ??= base ? [...base] : [];
      if (position !== undefined) {
        result[position] = item;
        return;
      }
      this.#positions.set(key, result.length);
      result.push(item);
    };

    if (!base) {
      this.#positions.clear();
      for (const item of previous) add(item);
      if (this.#positions.size !== previous.length) isAppend = false;
    }
    for (const item of page) add(item);

    if (result && isAppend && this.#positions.size > previous.length) {
      appendedTo.set(result, new WeakRef(previous));
    }
    this.#rows = result ?? base ?? [];
    return this.#rows;
  }

  clear(): void {
    this.#rows = undefined;
    this.#positions.clear();
  }
}

export type MergePages<Item> = (
  previous: readonly Item[],
  page: readonly Item[],
  index?: PageIndex<Item>,
) => readonly Item[];

export function mergePagesBy<Item>(keyOf: KeyOf<Item>): MergePages<Item> {
  return (previous, page, index = new PageIndex<Item>()) => index.merge(previous, page, keyOf);
}

/** True when a merge made `next` from exactly `previous` and only appended rows. */
export function isPageAppend(previous: readonly unknown[], next: readonly unknown[]): boolean {
  return appendedTo.get(next)?.deref() === previous;
}

/** Filters and maps a list; of one that has grown by a page only the new rows are visited. */
export function selectPageRows<Item, Value>(
  select: (item: Item) => Value | undefined,
): (items: readonly Item[]) => readonly Value[] {
  let input: readonly Item[] = [];
  let output: readonly Value[] = [];
  return (items) => {
    if (items === input) return output;
    const isAppend = isPageAppend(input, items);
    let next: Value[] | undefined = isAppend ? undefined : [];
    for (const item of isAppend ? items.slice(input.length) : items) {
      const value = select(item);
      if (value === undefined) continue;
      next ??= [...output];
      next.push(value);
    }
    input = items;
    output = next ?? output;
    return output;
  };
}
