import { closeSync, existsSync, fsyncSync, openSync, readSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { StartError } from "../failures";
import { hasContent } from "./checkFile";
import { Database } from "./Database";
import type { MessageRow, TableName, Tables, ViewRow } from "./records";
import { Store } from "./Store";
import { MEND_FRIENDSHIPS } from "./versions";

/** Earlier versions kept a log of all changes; the first ones gave it the second name. */
const OLD_NAMES = ["accounts-and-messages.jsonl", "server.log"];
const KEPT_NAME = "accounts-and-messages.taken-over.jsonl";
const CHUNK_BYTES = 4 * 1024 * 1024;
const LINES_PER_SAVE = 1000;

type OldMessage = MessageRow & { readAt?: number; readOrder?: number };
type OldView = ViewRow & { deleted: number[] };
type Change =
  | ["message", conversationID: string, second: "", row: OldMessage]
  | ["view", account: string, conversationID: string, row: OldView]
  | ["read", conversationID: string, reader: string, mark: { at: number }]
  | [table: Exclude<TableName, "view">, first: string, second: string, row: never];

interface Line {
  o: number;
  c: Change[];
}

/**
 * Makes the database from the log of an earlier version, which then stays beside it under another name.
 * The database gets its own name when it is whole.
 */
export function takeOver(dataDir: string, path: string): void {
  const log = OLD_NAMES.map((name) => join(dataDir, name)).find((name) => existsSync(name));
  if (!log) return;
  const isRead = !hasContent(path);
  if (isRead) {
    console.log(`Taking over ${log}. This happens once, and may take some minutes.`);
    const made = `${path}.new`;
    rmSync(made, { force: true });
    try {
      copyLog(log, made);
      renameSync(made, path);
    } catch (error) {
      rmSync(made, { force: true });
      throw error;
    }
  }
  const kept = join(dataDir, KEPT_NAME);
  const isKept = existsSync(kept);
  if (!isKept) renameSync(log, kept);
  if (isRead) return;
  console.log(
    `${isKept ? log : kept} is what an earlier version kept. It is not read, since the data is in ${path}.`,
  );
}

function copyLog(log: string, path: string): void {
  const database = new Database(path, () => {}, false);
  const store = new Store(database);
  const hidden = new Map<string, number>();
  let last = 0;
  let lines = 0;
  readLines(log, (text) => {
    const { o: order, c: changes } = JSON.parse(text) as Line;
    database.goOnFrom(order - 1);
    for (const change of changes) apply(database, store, change, hidden);
    store.keep();
    last = Math.max(last, order);
    lines += 1;
    if (lines % LINES_PER_SAVE === 0) store.save();
  });
  store.save();
  database.execute(`UPDATE position SET last = ${last}; ${WELCOMES}; ${MEND_FRIENDSHIPS}`);
  store.close();
  const file = openSync(path, "r+");
  fsyncSync(file);
  closeSync(file);
}

/** `hidden` has the number of deleted messages that each view row listed last. */
function apply(
  database: Database,
  store: Store,
  change: Change,
  hidden: Map<string, number>,
): void {
  const { messages } = store;
  if (change[0] === "read") {
    const [, conversationID, reader, { at }] = change;
    const writer = conversationID.split("_").find((part, index) => index > 0 && part !== reader);
    if (writer) messages.markRead(conversationID, writer, at);
  } else if (change[0] === "message") {
    const [, conversationID, , row] = change;
    // A gap that a lost line had left.
    if (row.contentType === 0) return;
    if (messages.get(conversationID, row.seq)) messages.change(conversationID, row);
    else messages.add(conversationID, row);
    const { readAt: at, readOrder: order } = row;
    if (at === undefined || order === undefined) return;
    const reading = [row.sendID, order, row.seq, at, conversationID];
    database.write(database.prepare(NOTE_READING), reading);
  } else if (change[0] === "view") {
    const [, account, conversationID, { deleted, ...view }] = change;
    store.put("view", account, conversationID, view);
    const key = `${account} ${conversationID}`;
    const known = hidden.get(key) ?? 0;
    // A cleared chat begins a new list.
    if (deleted.length < known) messages.forgetHidden(conversationID, account);
    messages.hide(conversationID, account, deleted.slice(known));
    hidden.set(key, deleted.length);
  } else {
    const [name, first, second, row] = change;
    if (row === null) store.drop(name, first, second);
    else store.put(name, first, second, row as Tables[typeof name]);
  }
}

/** Each message said when it was read; those that were read at once are one reading. */
const NOTE_READING = `
  INSERT INTO reading (chat, writer, position, through, at) SELECT id, ?, ?, ?, ? FROM chat WHERE name = ?
  ON CONFLICT (chat, writer, position) DO UPDATE SET through = max(through, excluded.through)`;

/** The notice that told of a member's coming says when that was. */
const WELCOMES = `
  UPDATE member SET row = json_set(row, '$.joined', (
    SELECT born FROM message JOIN chat ON chat = id
    WHERE name = 'group_' || first AND type >= 1000 AND sent >= json_extract(row, '$.joinTime')
    ORDER BY seq LIMIT 1
  ))`;

/** Hands over every whole line; a torn last one was never acknowledged. */
function readLines(path: string, onLine: (line: string) => void): void {
  const file = openSync(path, "r");
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
  let rest: Buffer = Buffer.alloc(0);
  let number = 0;
  for (let count = readSync(file, chunk); count > 0; count = readSync(file, chunk)) {
    const bytes = Buffer.concat([rest, chunk.subarray(0, count)]);
    let start = 0;
    for (let end = bytes.indexOf(10); end >= 0; end = bytes.indexOf(10, start)) {
      number += 1;
      try {
        onLine(bytes.toString("utf8", start, end));
      } catch (error) {
        // The cause would quote what people wrote.
        throw (error as { code?: string }).code ? error : damaged(path, number);
      }
      start = end + 1;
    }
    rest = bytes.subarray(start);
  }
  closeSync(file);
}

function damaged(path: string, number: number): StartError {
  return new StartError(
    `Line ${number} of ${path} is damaged, so the server can't start. ` +
      "Put a copy of the file from before in its place, or delete this one line: " +
      "what it says is lost then, and everything else stays.",
  );
}
