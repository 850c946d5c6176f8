import { looksOf } from "../foldedName";
import type { Database } from "./Database";
import { DiskTable } from "./DiskTable";
import { makeKeepersViews } from "./keepersViews";
import { Messages } from "./Messages";
import type { Stored, TableName, Tables } from "./records";
import { Table } from "./Table";

/** These grow with use, or have long rows, and stay in the file. */
type LargeTable = "receipt" | "media" | "organization";
type AllTables = {
  readonly [Name in TableName]: Name extends LargeTable
    ? DiskTable<Tables[Name]>
    : Table<Tables[Name]>;
};

/**
 * Everything the server knows, in one SQLite file. What grows with the number of people is in memory too.
 * Changes show at once; `save` puts them into the file, and must come before anyone is told.
 */
export class Store {
  readonly tables: AllTables;
  readonly messages: Messages;
  readonly #database: Database;
  readonly #rows = new Map<string, DiskTable<unknown>>();
  readonly #onClosed: () => void;

  constructor(database: Database, onClosed = () => {}) {
    this.#database = database;
    this.#onClosed = onClosed;
    this.messages = new Messages(database);
    this.tables = {
      instance: new Table(),
      account: new Table(({ username, displayName, requestId, avatarVersion }) => [
        `username ${username}`,
        ...looksOf(username).map((look) => `shown ${look}`),
        ...looksOf(displayName).map((look) => `name ${look}`),
        `request ${requestId}`,
        `avatar ${avatarVersion}`,
      ]),
      session: new Table(({ userID }) => [userID]),
      receipt: new DiskTable(database, "receipt", "at"),
      friend: new Table(),
      block: new Table(),
      contactNews: new Table(),
      friendApplication: new Table(),
      view: new Table(),
      group: new Table(),
      member: new Table(({ nickname }) => (nickname === "" ? [] : looksOf(nickname))),
      groupApplication: new Table(),
      organization: new DiskTable(database, "organization"),
      pin: new Table(),
      report: new Table(),
      deletion: new Table(),
      media: new DiskTable(database, "media", "state"),
      pushDevice: new Table(),
      relayBinding: new Table(),
    };
    for (const [name, table] of Object.entries(this.tables)) {
      const isLarge = table instanceof DiskTable;
      const rows = (isLarge ? table : new DiskTable(database, name)) as DiskTable<unknown>;
      this.#rows.set(name, rows);
      if (isLarge) continue;
      for (const [first, second, row] of rows.entries()) {
        (table as Table<unknown>).set(first, second, row);
      }
    }
    makeKeepersViews(database);
  }

  /** The position of the last change. */
  get order(): number {
    return this.#database.order;
  }

  get isUnsaved(): boolean {
    return this.#database.isUnsaved;
  }

  put<Name extends TableName>(name: Name, first: string, second: string, row: Tables[Name]): void {
    this.#change(name, first, second, row);
  }

  drop(name: TableName, first: string, second = ""): void {
    this.#change(name, first, second, undefined);
  }

  /** Ends one change; what fails after this leaves it alone. */
  keep(): void {
    this.#database.keep();
  }

  /** Undoes what was changed since. */
  takeBack(): void {
    this.#database.takeBack();
  }

  /** Fails as a whole: what could not be saved is taken back. */
  save(): void {
    this.#database.save();
  }

  close(): void {
    try {
      this.save();
    } finally {
      this.#database.close();
      this.#onClosed();
    }
  }

  #change(name: TableName, first: string, second: string, row: unknown): void {
    const rows = this.#rows.get(name) as DiskTable<unknown>;
    const table = this.tables[name] as Table<unknown> | DiskTable<unknown>;
    const inMemory = table instanceof Table ? table : undefined;
    const earlier = inMemory?.get(first, second);
    const undo = () => inMemory?.set(first, second, earlier);
    let stored: Stored<unknown> | undefined;
    if (row === undefined) rows.drop(first, second, undo);
    else stored = rows.put(first, second, row, undo);
    inMemory?.set(first, second, stored);
  }
}
