import type { Stored } from "./records";

/** Rows in memory, found by a first and a second key, and by the second key alone. */
export class Table<Row> {
  readonly #rows = new Map<string, Map<string, Stored<Row>>>();
  readonly #firsts = new Map<string, Set<string>>();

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

  set(first: string, second: string, row: Stored<Row> | undefined): void {
    const rows = this.#rows.get(first);
    if (row) {
      if (rows) rows.set(second, row);
      else this.#rows.set(first, new Map([[second, row]]));
      const firsts = this.#firsts.get(second);
      if (firsts) firsts.add(first);
      else this.#firsts.set(second, new Set([first]));
      return;
    }
    if (rows?.delete(second) && rows.size === 0) this.#rows.delete(first);
    const firsts = this.#firsts.get(second);
    if (firsts?.delete(first) && firsts.size === 0) this.#firsts.delete(second);
  }

  *entries(): IterableIterator<[string, string, Stored<Row>]> {
    for (const [first, rows] of this.#rows) {
      for (const [second, row] of rows) yield [first, second, row];
    }
  }
}

const NO_ROWS: ReadonlyMap<string, never> = new Map<string, never>();
const NO_KEYS: ReadonlySet<string> = new Set();
