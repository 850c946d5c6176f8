import type { Stored } from "./records";

/** Rows in memory, found by a first and a second key, and by the second key alone. */
export class Table<Row> {
  readonly #rows = new Map<string, Map<string, Stored<Row>>>();
  readonly #firsts = new Map<string, Set<string>>();
  readonly #marks = new Map<string, Set<Stored<Row>>>();
  readonly #marksOf: ((row: Row) => readonly string[]) | undefined;

  /** `marksOf` names what else a row is to be found by. */
  constructor(marksOf?: (row: Row) => readonly string[]) {
    this.#marksOf = marksOf;
  }

  get(first: string, second = ""): Stored<Row> | undefined {
    return this.#rows.get(first)?.get(second);
  }

  /** All rows under a first key, by their second key, in the order of their first writing. */
  of(first: string): ReadonlyMap<string, Stored<Row>> {
    return this.#rows.get(first) ?? NO_ROWS;
  }

  /** The first keys of all rows with this second key. */
  firstsOf(second: string): ReadonlySet<string> {
    return this.#firsts.get(second) ?? NO_KEYS;
  }

  firsts(): IterableIterator<string> {
    return this.#rows.keys();
  }

  marked(mark: string): Stored<Row>[] {
    return [...(this.#marks.get(mark) ?? [])];
  }

  set(first: string, second: string, row: Stored<Row> | undefined): void {
    const rows = this.#rows.get(first);
    this.#mark(rows?.get(second), row);
    if (row) {
      if (rows) rows.set(second, row);
      else this.#rows.set(first, new Map([[second, row]]));
      add(this.#firsts, second, first);
      return;
    }
    if (rows?.delete(second) && rows.size === 0) this.#rows.delete(first);
    remove(this.#firsts, second, first);
  }

  *entries(): IterableIterator<[string, string, Stored<Row>]> {
    for (const [first, rows] of this.#rows) {
      for (const [second, row] of rows) yield [first, second, row];
    }
  }

  #mark(earlier: Stored<Row> | undefined, row: Stored<Row> | undefined): void {
    if (!this.#marksOf) return;
    for (const mark of earlier ? this.#marksOf(earlier) : []) remove(this.#marks, mark, earlier);
    for (const mark of row ? this.#marksOf(row) : []) add(this.#marks, mark, row);
  }
}

const NO_ROWS: ReadonlyMap<string, never> = new Map<string, never>();
const NO_KEYS: ReadonlySet<string> = new Set();

function add<Item>(sets: Map<string, Set<Item>>, key: string, item: Item): void {
  const set = sets.get(key);
  if (set) set.add(item);
  else sets.set(key, new Set([item]));
}

function remove<Item>(sets: Map<string, Set<Item>>, key: string, item: Item): void {
  const set = sets.get(key);
  if (set?.delete(item) && set.size === 0) sets.delete(key);
}
