import { existsSync, renameSync } from "node:fs";
import { join } from "node:path";
import { holdFolder } from "./holdFolder";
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

const FILE_NAME = "accounts-and-messages.jsonl";
/** What the file was called once: clean-ups of logs took it for one. */
const OLD_FILE_NAME = "server.log";

/** Less is not worth a rewriting of the file. */
const MIN_WASTE_BYTES = 4 * 1024 * 1024;

/**
 * Everything the server knows: in memory, and in a file that only grows. Changes show at once in
 * memory; `save` puts them into the file, all in one line, and must come before anyone is told.
 */
export class Store {
  readonly tables: PlainTables;
  readonly messages = new MessageTable();
  readonly #log: LogFile | undefined;
  readonly #letGo: (() => void) | undefined;
  readonly #onUnsaved: () => void;
  #order = 0;
  /** As text, ready for the file. */
  #unsaved: string[] = [];
  /** How to take the unsaved changes back. */
  #undo: (() => void)[] = [];
  /** About how many bytes of the file say what is no longer so. */
  #waste = 0;
  #rewriting: Promise<void> | undefined;

  /** `onUnsaved` is called for the first change after each save. */
  constructor(dataDir?: string, onUnsaved = () => {}) {
    this.#onUnsaved = onUnsaved;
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
      relayBinding: new Table(),
    };
    if (!dataDir) return;
    this.#letGo = holdFolder(dataDir);
    try {
      this.#log = new LogFile(filePath(dataDir), (text) => {
        const line = JSON.parse(text) as Line;
        this.#order = Math.max(this.#order, line.o);
        for (const change of line.c) this.#apply(change, line.o, text.length / line.c.length);
      });
    } catch (error) {
      this.#letGo();
      throw error;
    }
    this.#rewriteWhenDue();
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

  /** Fails as a whole: what could not be saved is taken back. */
  save(): void {
    if (this.#unsaved.length === 0) return;
    try {
      this.#log?.append(`{"o":${this.#order + 1},"c":[${this.#unsaved.join()}]}`);
    } catch (error) {
      this.takeBack();
      throw error;
    }
    this.#unsaved = [];
    this.#undo = [];
    this.#order += 1;
    this.#rewriteWhenDue();
  }

  /** Undoes all that was not saved. */
  takeBack(): void {
    for (const undo of this.#undo.reverse()) undo();
    this.#unsaved = [];
    this.#undo = [];
  }

  /** Writes the file anew, without what is no longer so. Others are served meanwhile. */
  rewrite(): Promise<void> {
    this.#rewriting ??= this.#writeAnew().finally(() => {
      this.#rewriting = undefined;
    });
    return this.#rewriting;
  }

  async #writeAnew(): Promise<void> {
    this.#waste = 0;
    try {
      await this.#log?.replace(this.#snapshot());
    } catch (error) {
      // The long file holds the same.
      console.error("The data file could not be rewritten:", error);
    }
  }

  close(): void {
    try {
      this.save();
    } finally {
      this.#log?.close();
      this.#letGo?.();
    }
  }

  /** Half of the file says what is no longer so: it has twice the size it needs. */
  #rewriteWhenDue(): void {
    if (!this.#log || this.#rewriting) return;
    if (this.#waste >= Math.max(MIN_WASTE_BYTES, this.#log.size / 2)) void this.rewrite();
  }

  #change(change: Change): void {
    if (this.#unsaved.length === 0) this.#onUnsaved();
    // Through text and back, so that memory holds exactly what a restart would read.
    const text = JSON.stringify(change);
    this.#undo.push(this.#apply(JSON.parse(text) as Change, this.#order + 1, text.length));
    this.#unsaved.push(text);
  }

  /** Returns what undoes it. */
  #apply(change: Change, order: number, bytes: number): () => void {
    if (change[0] === "read") {
      const [, conversationID, reader, { through, at }] = change;
      const read = [...this.messages.unread(conversationID, reader, through)];
      for (const row of read) {
        this.messages.set(conversationID, { ...row, readAt: at, readOrder: order });
      }
      return () => {
        for (const row of read) this.messages.set(conversationID, row);
      };
    }
    const [name, first, second, value] = change;
    if (name === "message") {
      const row = value as MessageRow;
      const earlier = this.messages.get(first, row.seq);
      if (earlier) this.#waste += bytes;
      this.messages.set(first, { ...row, order });
      return () => {
        if (earlier) this.messages.set(first, earlier);
        else this.messages.dropLast(first);
      };
    }
    const table = this.tables[name] as Table<unknown>;
    const earlier = table.get(first, second);
    // A row takes about as much room as the one before it; one that is dropped is seldom large.
    if (earlier) this.#waste += value === null ? bytes * 3 : bytes;
    const row = value === null ? undefined : { ...(value as object), order };
    table.set(first, second, row as Stored<unknown> | undefined);
    return () => table.set(first, second, earlier);
  }

  /** The rows as they are at this moment, which the lines that follow go on from. */
  #snapshot(): Iterable<string> {
    const order = this.#order;
    const tables = Object.entries(this.tables).map(([name, table]) => ({
      name: name as TableName,
      rows: [...(table as Table<unknown>).entries()],
    }));
    const chats = this.messages.snapshot();
    return snapshotLines(order, tables, chats);
  }
}

function* snapshotLines(
  last: number,
  tables: readonly { name: TableName; rows: [string, string, Stored<unknown>][] }[],
  chats: readonly (readonly [string, readonly Stored<MessageRow>[]])[],
): Iterable<string> {
  const line = (name: TableName, first: string, second: string, row: Stored<unknown>) => {
    const { order, ...value } = row as Stored<object>;
    return JSON.stringify({ o: order, c: [[name, first, second, value]] } satisfies Line);
  };
  for (const { name, rows } of tables) {
    for (const [first, second, row] of rows) yield line(name, first, second, row);
  }
  for (const [conversationID, rows] of chats) {
    for (const row of rows) yield line("message", conversationID, "", row);
  }
  yield JSON.stringify({ o: last, c: [] } satisfies Line);
}

function filePath(dataDir: string): string {
  const path = join(dataDir, FILE_NAME);
  const old = join(dataDir, OLD_FILE_NAME);
  if (!existsSync(path) && existsSync(old)) renameSync(old, path);
  return path;
}
