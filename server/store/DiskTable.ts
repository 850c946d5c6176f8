import type { Database, Statement, Value } from "./Database";
import type { Stored } from "./records";

const PAGE = 100;

type Entry<Row> = [first: string, second: string, row: Stored<Row>];
interface Found {
  rowid: number;
  first: string;
  second: string;
  position: number;
  row: string;
}

/**
 * Rows in the file, found by a first and a second key, and by one field of theirs. A step of `VERSIONS` makes the
 * table, and the index of the field.
 */
export class DiskTable<Row> {
  readonly #database: Database;
  /** The beginning of each reading. */
  readonly #select: string;
  readonly #field: string;
  readonly #get: Statement;
  readonly #put: Statement;
  readonly #drop: Statement;

  constructor(database: Database, name: string, field?: keyof Row & string) {
    const table = `"${name}"`;
    this.#database = database;
    this.#select = `SELECT rowid, * FROM ${table} WHERE`;
    this.#field = `json_extract(row, '$.${field}')`;
    this.#get = database.prepare(`${this.#select} first = ? AND second = ?`);
    // A row that is replaced keeps its place among the others.
    this.#put = database.prepare(
      `INSERT INTO ${table} (first, second, position, row) VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET position = excluded.position, row = excluded.row`,
    );
    this.#drop = database.prepare(`DELETE FROM ${table} WHERE first = ? AND second = ?`);
  }

  get(first: string, second = ""): Stored<Row> | undefined {
    const found = this.#get.get([first, second]) as Found | undefined;
    return found && this.#entry(found)[2];
  }

  /** All rows, in the order of their first writing. */
  entries(): Iterable<Entry<Row>> {
    return this.#read("TRUE");
  }

  /** Those whose field has this value. */
  having(value: Value): Iterable<Entry<Row>> {
    return this.#read(`${this.#field} = ?`, value);
  }

  /** Some of those whose field is lower, the lowest first. */
  below(value: number): Entry<Row>[] {
    const sql = `${this.#select} ${this.#field} < ? ORDER BY ${this.#field} LIMIT ${PAGE}`;
    return (this.#database.prepare(sql).all([value]) as Found[]).map((found) => this.#entry(found));
  }

  /**
   * Returns the row as it will be read; one that was read may be written again. `undo` takes back what is done with it
   * in memory.
   */
  put(first: string, second: string, row: Row, undo?: () => void): Stored<Row> {
    const position = this.#database.order + 1;
    const text = JSON.stringify({ ...row, order: undefined });
    this.#database.write(this.#put, [first, second, position, text], undo);
    return { ...(JSON.parse(text) as Row), order: position };
  }

  drop(first: string, second: string, undo?: () => void): void {
    this.#database.write(this.#drop, [first, second], undo);
  }

  *#read(condition: string, ...values: Value[]): Iterable<Entry<Row>> {
    const sql = `${this.#select} ${condition} AND rowid > ? ORDER BY rowid LIMIT ${PAGE}`;
    for (let last = 0; ; ) {
      const page = this.#database.prepare(sql).all([...values, last]) as Found[];
      for (const found of page) yield this.#entry(found);
      if (page.length < PAGE) return;
      last = page.at(-1)?.rowid ?? last;
    }
  }

  #entry({ first, second, position, row }: Found): Entry<Row> {
    return [first, second, { ...(JSON.parse(row) as Row), order: position }];
  }
}
