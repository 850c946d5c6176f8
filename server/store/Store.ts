import { join } from "node:path";
import { LogFile } from "./LogFile";
import { MessageTable } from "./MessageTable";
import type { MessageRow, Stored, TableName, Tables } from "./records";
import { Table } from "./Table";

type PlainTables = { readonly [Name in Exclude<TableName, "message">]: Table<Tables[Name]> };

type Change =
  | [table: TableName, first: string, second: string, row: unknown]
  /** The peer has read everything up to a sequence. */
  | ["read", conversationID: string, reader: string, mark: { through: number; at: number }];

interface Line {
  o: number;
  c: Change[];
}

/** Superseded rows that are worth a rewriting of the file. */
const WASTE_LIMIT = 20_000;

/**
 * Everything the server knows: in memory, and in a file that only grows. Changes show at once in
 * memory; `save` puts them into the file, all in one line, and must come before anyone is told.
 */
export class Store {
  readonly tables: PlainTables;
  readonly messages = new MessageTable();
  readonly #log: LogFile | undefined;
  #order = 0;
  /** As text, ready for the file. */
  #unsaved: string[] = [];
  #waste = 0;

  constructor(dataDir?: string) {
    this.tables = {
      instance: new Table(),
      account: new Table(),
      session: new Table(),
      receipt: new Table(),
      friend: new Table(),
      block: new Table(),
      contactNews: new Table(),
      friendApplication: new Table(),
      view: new Table(),
      group: new Table(),
      member: new Table(),
      groupApplication: new Table(),
      organization: new Table(),
      pin: new Table(),
      report: new Table(),
      deletion: new Table(),
      media: new Table(),
      pushDevice: new Table(),
    };
    if (!dataDir) return;
    this.#log = new LogFile(join(dataDir, "server.log"), (text) => {
      const line = JSON.parse(text) as Line;
      this.#order = Math.max(this.#order, line.o);
      for (const change of line.c) this.#apply(change, line.o);
    });
    if (this.#waste > WASTE_LIMIT) this.compact();
  }

  /** The position of the last saved change. */
  get order(): number {
    return this.#order;
  }

  put<Name extends TableName>(table: Name, first: string, second: string, row: Tables[Name]): void {
    this.#change([table, first, second, row]);
  }

  drop(table: Exclude<TableName, "message">, first: string, second = ""): void {
    this.#change([table, first, second, null]);
  }

  /** Returns the messages that were read by this, oldest first. */
  markRead(conversationID: string, reader: string, at: number): MessageRow[] {
    const through = this.messages.maxSeq(conversationID);
    const read = [...this.messages.unread(conversationID, reader, through)].reverse();
    if (read.length > 0) this.#change(["read", conversationID, reader, { through, at }]);
    return read;
  }

  /** After a failure the changes wait for the next attempt. */
  save(): void {
    if (this.#unsaved.length === 0) return;
    this.#log?.append(`{"o":${this.#order + 1},"c":[${this.#unsaved.join()}]}`);
    this.#unsaved = [];
    this.#order += 1;
    if (this.#log && this.#waste > WASTE_LIMIT * 10) this.compact();
  }

  compact(): void {
    this.#waste = 0;
    try {
      this.#log?.replace(this.#snapshot());
    } catch (error) {
      // The long file holds the same.
      console.error("The data file could not be rewritten:", error);
    }
  }

  close(): void {
    this.save();
    this.#log?.close();
  }

  #change(change: Change): void {
    // Through text and back, so that memory holds exactly what a restart would read.
    const text = JSON.stringify(change);
    this.#apply(JSON.parse(text) as Change, this.#order + 1);
    this.#unsaved.push(text);
  }

  #apply(change: Change, order: number): void {
    if (change[0] === "read") {
      const [, conversationID, reader, { through, at }] = change;
      for (const row of this.messages.unread(conversationID, reader, through)) {
        this.messages.set(conversationID, { ...row, readAt: at, readOrder: order });
      }
      return;
    }
    const [name, first, second, value] = change;
    if (name === "message") {
      const row = value as MessageRow;
      if (this.messages.get(first, row.seq)) this.#waste += 1;
      this.messages.set(first, { ...row, order });
      return;
    }
    const table = this.tables[name] as Table<unknown>;
    if (table.get(first, second)) this.#waste += 1;
    const row = value === null ? undefined : { ...(value as object), order };
    table.set(first, second, row as Stored<unknown> | undefined);
  }

  *#snapshot(): Iterable<string> {
    const line = (name: TableName, first: string, second: string, row: Stored<unknown>) => {
      const { order, ...value } = row as Stored<object>;
      return JSON.stringify({ o: order, c: [[name, first, second, value]] } satisfies Line);
    };
    for (const [name, table] of Object.entries(this.tables)) {
      for (const [first, second, row] of (table as Table<unknown>).entries()) {
        yield line(name as TableName, first, second, row);
      }
    }
    for (const [first, second, row] of this.messages.entries()) {
      yield line("message", first, second, row);
    }
    yield JSON.stringify({ o: this.#order, c: [] } satisfies Line);
  }
}
