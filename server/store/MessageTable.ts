import { LOST_MESSAGE, type MessageRow, type Stored } from "./records";

/** The messages of one conversation; the message with sequence n stands at index n - 1. */
export interface MessageLog {
  readonly rows: Stored<MessageRow>[];
  readonly byClientId: Map<string, number>;
  /** The store's position at the last change of any of its messages. */
  lastOrder: number;
  /** How often a message was replaced by a changed one. */
  replaced: number;
}

/** All messages, by conversation and sequence. Sequences have no gaps: messages are never removed. */
export class MessageTable {
  readonly #logs = new Map<string, MessageLog>();

  of(conversationID: string): MessageLog | undefined {
    return this.#logs.get(conversationID);
  }

  rows(conversationID: string): readonly Stored<MessageRow>[] {
    return this.#logs.get(conversationID)?.rows ?? [];
  }

  get(conversationID: string, seq: number): Stored<MessageRow> | undefined {
    return this.#logs.get(conversationID)?.rows[seq - 1];
  }

  find(conversationID: string, clientMsgID: string): Stored<MessageRow> | undefined {
    const log = this.#logs.get(conversationID);
    const seq = log?.byClientId.get(clientMsgID);
    return seq ? log?.rows[seq - 1] : undefined;
  }

  maxSeq(conversationID: string): number {
    return this.#logs.get(conversationID)?.rows.length ?? 0;
  }

  set(conversationID: string, row: Stored<MessageRow>): void {
    let log = this.#logs.get(conversationID);
    if (!log) {
      log = { rows: [], byClientId: new Map(), lastOrder: 0, replaced: 0 };
      this.#logs.set(conversationID, log);
    }
    // Somebody took a damaged line out of the file.
    while (log.rows.length < row.seq - 1) log.rows.push(lostMessage(log.rows.length + 1, row));
    if (row.seq <= log.rows.length) log.replaced += 1;
    log.rows[row.seq - 1] = row;
    log.byClientId.set(row.clientMsgID, row.seq);
    log.lastOrder = Math.max(log.lastOrder, row.order, row.readOrder ?? 0);
  }

  /** Takes back the newest message of a conversation, which was never saved. */
  dropLast(conversationID: string): void {
    const log = this.#logs.get(conversationID);
    const row = log?.rows.pop();
    if (!log || !row) return;
    log.byClientId.delete(row.clientMsgID);
    log.replaced += 1;
  }

  /** What others wrote and a reader has not seen yet, newest first. */
  *unread(conversationID: string, reader: string, through: number): Iterable<Stored<MessageRow>> {
    const rows = this.rows(conversationID);
    for (let index = through - 1; index >= 0; index -= 1) {
      const row = rows[index];
      if (!row || row.sendID === reader || row.contentType === LOST_MESSAGE) continue;
      if (row.readAt !== undefined) return;
      yield row;
    }
  }

  /** All messages as they are at this moment. */
  snapshot(): [conversationID: string, rows: readonly Stored<MessageRow>[]][] {
    return [...this.#logs].map(([conversationID, { rows }]) => [conversationID, rows.slice()]);
  }
}

function lostMessage(seq: number, { sendTime, order }: Stored<MessageRow>): Stored<MessageRow> {
  return {
    clientMsgID: "",
    sendID: "",
    senderNickname: "",
    sendTime,
    createTime: sendTime,
    seq,
    contentType: LOST_MESSAGE,
    element: null,
    order,
  };
}
