import { isUuid } from "../../core/kernel/fields";
import { MessageType } from "../../core/openim/library/values";
import type { Database, Value } from "./Database";
import { type FoundMessage, messageRow, SEEN, SELECT_MESSAGE } from "./messageSchema";
import type { MessageRow, Stored, ViewRow } from "./records";
import { END, isWithin, type Range, type Reading, type Sight, within } from "./sight";

/** Read at a time: messages may be long. */
const SLICE = 50;

/** Longer messages are not kept in memory. */
const MAX_KEPT_LENGTH = 4096;

/** What is known of a conversation without reading its messages. */
export interface Chat {
  readonly id: number;
  /** The newest message. Sequences have no gaps, unless a damaged file has lost messages. */
  maxSeq: number;
  lastTime: number;
  /** The position at the last change of any of its messages. */
  lastOrder: number;
  /** The newest message itself, unless it is long, or somebody has deleted it. */
  newest?: Stored<MessageRow> | undefined;
  readonly unread: WeakMap<ViewRow, UnreadCount>;
}

export interface UnreadCount {
  through: number;
  count: number;
  /** The membership that it was counted for. */
  joined: number | undefined;
}

/** All messages, by conversation and sequence. They are read from the file, since they grow with use. */
export class Messages {
  readonly #database: Database;
  readonly #chats = new Map<string, Chat>();

  constructor(database: Database) {
    this.#database = database;
  }

  chat(conversationID: string): Chat {
    return this.#known(conversationID) ?? NO_CHAT;
  }

  get(conversationID: string, seq: number): Stored<MessageRow> | undefined {
    return this.#row(
      `${SELECT_MESSAGE} WHERE chat = ? AND seq = ?`,
      this.chat(conversationID).id,
      seq,
    );
  }

  find(conversationID: string, clientMsgID: string): Stored<MessageRow> | undefined {
    const { id } = this.chat(conversationID);
    return this.#row(`${SELECT_MESSAGE} WHERE chat = ? AND client = ?`, id, clientMsgID);
  }

  /**
   * The server that the pictures and files of most people name, for data that has lost its own identity: one alone may
   * have written anything.
   */
  get namedInstance(): string | undefined {
    const sql = `
      SELECT json_extract(data, '$.instanceId') AS named FROM (
        SELECT sender, CASE WHEN json_valid(element) THEN json_extract(element, '$.data') END AS data
        FROM message WHERE type = ${MessageType.CustomMessage}
      ) WHERE json_valid(data) GROUP BY named ORDER BY count(DISTINCT sender) DESC`;
    return this.#all<{ named: unknown }>(sql)
      .map(({ named }) => named)
      .find(isUuid);
  }

  isSeen(sight: Sight, seq: number): boolean {
    const one = within(sight, { firstSeq: seq, lastSeq: seq });
    return this.#get(`SELECT 1 FROM message WHERE ${SEEN}`, ...this.#seen(one)) !== undefined;
  }

  /** Oldest first. */
  *seen(sight: Sight, slice = SLICE): Iterable<Stored<MessageRow>> {
    const sql = `${SELECT_MESSAGE} WHERE ${SEEN} ORDER BY seq LIMIT ?7`;
    for (let firstSeq = sight.firstSeq ?? 0; ; ) {
      const rows = this.#rows(sql, ...this.#seen({ ...sight, firstSeq }), slice);
      yield* rows;
      if (rows.length < slice) return;
      firstSeq = (rows.at(-1)?.seq ?? 0) + 1;
    }
  }

  /** Newest first. */
  *seenBack(sight: Sight, slice = SLICE): Iterable<Stored<MessageRow>> {
    const sql = `${SELECT_MESSAGE} WHERE ${SEEN} ORDER BY seq DESC LIMIT ?7`;
    for (let { lastSeq } = sight; ; ) {
      const rows = this.#rows(sql, ...this.#seen({ ...sight, lastSeq }), slice);
      yield* rows;
      if (rows.length < slice) return;
      lastSeq = (rows.at(-1)?.seq ?? 0) - 1;
    }
  }

  latest(sight: Sight): Stored<MessageRow> | undefined {
    const { newest } = this.chat(sight.conversationID);
    if (newest && isWithin(sight, newest)) return newest;
    const [latest] = this.seenBack(sight, 1);
    return latest;
  }

  /** How many messages of others an account sees; notices of the service don't count. */
  countOfOthers(sight: Sight): number {
    const { newest } = this.chat(sight.conversationID);
    if (newest && newest.seq === sight.firstSeq) {
      const isOfOther = newest.sendID !== sight.account && newest.contentType < 1000;
      return isOfOther && isWithin(sight, newest) ? 1 : 0;
    }
    const sql = `SELECT count(*) AS count FROM message WHERE ${SEEN} AND sender <> ?6 AND type < 1000`;
    return this.#get<{ count: number }>(sql, ...this.#seen(sight))?.count ?? 0;
  }

  add(conversationID: string, row: MessageRow): void {
    const chat = this.#known(conversationID) ?? this.#open(conversationID);
    const order = this.#database.order + 1;
    const element = JSON.stringify(row.element);
    this.#write(
      conversationID,
      `INSERT INTO message (chat, seq, client, sender, nickname, type, sent, created, born, changed, edit, element)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      chat.id,
      row.seq,
      row.clientMsgID,
      row.sendID,
      row.senderNickname,
      row.contentType,
      row.sendTime,
      row.createTime,
      row.born ?? order,
      order,
      row.edit ? JSON.stringify(row.edit) : null,
      element,
    );
    if (row.arrivalTime !== undefined) {
      const sql = "INSERT INTO arrival (chat, seq, at) VALUES (?, ?, ?)";
      this.#write(conversationID, sql, chat.id, row.seq, row.arrivalTime);
    }
    chat.lastOrder = order;
    if (row.seq < chat.maxSeq) return;
    chat.maxSeq = row.seq;
    chat.lastTime = row.sendTime;
    if (element.length <= MAX_KEPT_LENGTH) chat.newest = { ...row, order };
  }

  /** Another text, or the notice that it was taken back. */
  change(conversationID: string, { seq, contentType, edit, element }: MessageRow): void {
    const chat = this.chat(conversationID);
    const order = this.#database.order + 1;
    this.#write(
      conversationID,
      "UPDATE message SET type = ?, edit = ?, element = ?, changed = ? WHERE chat = ? AND seq = ?",
      contentType,
      edit ? JSON.stringify(edit) : null,
      JSON.stringify(element),
      order,
      chat.id,
      seq,
    );
    chat.lastOrder = order;
  }

  /** All that somebody wrote up to `end` has been read. Returns what was not read before. */
  markRead(conversationID: string, writer: string, at: number, end = END): Range | undefined {
    const chat = this.chat(conversationID);
    const earlier = this.#get<{ through: number }>(
      "SELECT through FROM reading WHERE chat = ? AND writer = ? ORDER BY through DESC LIMIT 1",
      chat.id,
      writer,
    );
    const firstSeq = (earlier?.through ?? 0) + 1;
    const last = this.#get<{ seq: number }>(
      "SELECT seq FROM message WHERE chat = ? AND seq BETWEEN ? AND ? AND sender = ? ORDER BY seq DESC LIMIT 1",
      chat.id,
      firstSeq,
      end,
      writer,
    );
    if (!last) return undefined;
    const order = this.#database.order + 1;
    const sql = "INSERT INTO reading (chat, writer, position, through, at) VALUES (?, ?, ?, ?, ?)";
    this.#write(conversationID, sql, chat.id, writer, order, last.seq, at);
    chat.lastOrder = order;
    return { firstSeq, lastSeq: last.seq };
  }

  /** The ids of what the account itself wrote, some at a time. */
  *ownIds(sight: Sight, slice: number): Iterable<string[]> {
    const sql = `SELECT seq, client FROM message WHERE ${SEEN} AND sender = ?6 ORDER BY seq LIMIT ?7`;
    for (let { firstSeq } = sight; ; ) {
      const values = this.#seen({ ...sight, firstSeq });
      const found = this.#all<{ seq: number; client: string }>(sql, ...values, slice);
      if (found.length > 0) yield found.map(({ client }) => client);
      if (found.length < slice) return;
      firstSeq = (found.at(-1)?.seq ?? 0) + 1;
    }
  }

  /** An account deletes messages for itself. */
  hide(conversationID: string, account: string, seqs: readonly number[]): void {
    const { id } = this.#known(conversationID) ?? this.#open(conversationID);
    const order = this.#database.order + 1;
    const sql = "INSERT OR IGNORE INTO hidden (chat, account, seq, position) VALUES (?, ?, ?, ?)";
    for (const seq of seqs) this.#write(conversationID, sql, id, account, seq, order);
  }

  /** For one who sees nothing of all this any more. */
  forgetHidden(conversationID: string, account: string): void {
    const { id } = this.chat(conversationID);
    this.#write(conversationID, "DELETE FROM hidden WHERE chat = ? AND account = ?", id, account);
  }

  /** The first message that came after a position: they stand in the order in which they came. */
  firstSince(conversationID: string, position: number): number {
    const { id, maxSeq } = this.chat(conversationID);
    const sql = "SELECT born FROM message WHERE chat = ? AND seq >= ? ORDER BY seq LIMIT 1";
    let [first, end] = [1, maxSeq + 1];
    while (first < end) {
      const middle = Math.floor((first + end) / 2);
      const { born = 0 } = this.#get<{ born: number }>(sql, id, middle) ?? {};
      if (born > position) end = middle;
      else first = middle + 1;
    }
    return first;
  }

  /** Messages that were edited or taken back after a position, in this order. */
  *changedSince(sight: Sight, position: number): Iterable<Stored<MessageRow>> {
    const sql = `${SELECT_MESSAGE} INDEXED BY "message by change"
      WHERE ${SEEN} AND changed > born AND changed > ?7 ORDER BY changed LIMIT ${SLICE}`;
    for (let last = position; ; ) {
      const rows = this.#rows(sql, ...this.#seen(sight), last);
      yield* rows;
      if (rows.length < SLICE) return;
      last = rows.at(-1)?.order ?? last;
    }
  }

  /** What was read after a position of all that somebody wrote. */
  readSince(conversationID: string, writer: string, position: number): Reading[] {
    return this.#all(
      `SELECT at, through AS lastSeq, 1 + coalesce((
         SELECT max(through) FROM reading AS earlier
         WHERE chat = reading.chat AND writer = reading.writer AND through < reading.through
       ), 0) AS firstSeq
       FROM reading WHERE chat = ? AND writer = ? AND position > ?`,
      this.chat(conversationID).id,
      writer,
      position,
    );
  }

  /** What an account deleted for itself after a position. */
  *hiddenSince(
    conversationID: string,
    account: string,
    position: number,
  ): Iterable<Stored<MessageRow>> {
    const { id } = this.chat(conversationID);
    const sql = `${SELECT_MESSAGE} WHERE chat = ?1 AND seq IN (
      SELECT seq FROM hidden WHERE chat = ?1 AND account = ?2 AND position > ?3 AND seq > ?4
      ORDER BY seq LIMIT ${SLICE}
    ) ORDER BY seq`;
    for (let last = 0; ; ) {
      const rows = this.#rows(sql, id, account, position, last);
      yield* rows;
      if (rows.length < SLICE) return;
      last = rows.at(-1)?.seq ?? last;
    }
  }

  #known(conversationID: string): Chat | undefined {
    const known = this.#chats.get(conversationID);
    if (known) return known;
    const found = this.#get<Omit<Chat, "unread">>(
      `SELECT id, coalesce(seq, 0) AS maxSeq, coalesce(sent, 0) AS lastTime, max(
         coalesce(born, 0),
         coalesce((SELECT max(changed) FROM message WHERE chat = id AND changed > born), 0),
         coalesce((SELECT max(position) FROM reading WHERE chat = id), 0)
       ) AS lastOrder
       FROM chat LEFT JOIN message ON chat = id WHERE name = ? ORDER BY seq DESC LIMIT 1`,
      conversationID,
    );
    if (!found) return undefined;
    const chat = { ...found, unread: new WeakMap() };
    this.#chats.set(conversationID, chat);
    return chat;
  }

  #open(conversationID: string): Chat {
    const sql = "INSERT INTO chat (name) VALUES (?)";
    const id = this.#write(conversationID, sql, conversationID);
    const chat = { id, maxSeq: 0, lastTime: 0, lastOrder: 0, unread: new WeakMap() };
    this.#chats.set(conversationID, chat);
    return chat;
  }

  #write(conversationID: string, sql: string, ...values: Value[]): number {
    this.chat(conversationID).newest = undefined;
    // What is known of the conversation is read anew when this is taken back.
    const undo = () => void this.#chats.delete(conversationID);
    return this.#database.write(this.#database.prepare(sql), values, undo);
  }

  #get<Found>(sql: string, ...values: Value[]): Found | undefined {
    return this.#database.prepare(sql).get(values) as Found | undefined;
  }

  #all<Found>(sql: string, ...values: Value[]): Found[] {
    return this.#database.prepare(sql).all(values) as Found[];
  }

  #row(sql: string, ...values: Value[]): Stored<MessageRow> | undefined {
    const found = this.#get<FoundMessage>(sql, ...values);
    return found && messageRow(found);
  }

  #rows(sql: string, ...values: Value[]): Stored<MessageRow>[] {
    return this.#all<FoundMessage>(sql, ...values).map(messageRow);
  }

  #seen(sight: Sight): Value[] {
    return [
      this.chat(sight.conversationID).id,
      sight.firstSeq ?? 0,
      sight.lastSeq ?? END,
      sight.sinceMs ?? 0,
      sight.lastOrder ?? END,
      sight.account ?? "",
    ];
  }
}

const NO_CHAT: Chat = { id: 0, maxSeq: 0, lastTime: 0, lastOrder: 0, unread: new WeakMap() };
