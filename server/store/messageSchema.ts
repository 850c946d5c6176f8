import type { MessageRow, Stored } from "./records";

/** Conversations, their messages, and what people did with these, as in the first version: see `VERSIONS`. */
export const MESSAGE_SCHEMA = `
  CREATE TABLE IF NOT EXISTS chat (id INTEGER PRIMARY KEY, name TEXT NOT NULL UNIQUE);
  CREATE TABLE IF NOT EXISTS message (
    chat INTEGER NOT NULL, seq INTEGER NOT NULL, client TEXT NOT NULL,
    sender TEXT NOT NULL, nickname TEXT NOT NULL, type INTEGER NOT NULL,
    sent INTEGER NOT NULL, created INTEGER NOT NULL,
    -- The positions at which it came and was last changed.
    born INTEGER NOT NULL, changed INTEGER NOT NULL,
    edit TEXT, element TEXT NOT NULL,
    PRIMARY KEY (chat, seq), UNIQUE (chat, client)
  );
  CREATE INDEX IF NOT EXISTS "message by change" ON message (chat, changed) WHERE changed > born;
  -- Somebody has read all that another one wrote, through a sequence.
  CREATE TABLE IF NOT EXISTS reading (
    chat INTEGER NOT NULL, writer TEXT NOT NULL, position INTEGER NOT NULL,
    through INTEGER NOT NULL, at INTEGER NOT NULL,
    PRIMARY KEY (chat, writer, position)
  ) WITHOUT ROWID;
  CREATE UNIQUE INDEX IF NOT EXISTS "reading by sequence" ON reading (chat, writer, through);
  -- Messages that an account deleted for itself.
  CREATE TABLE IF NOT EXISTS hidden (
    chat INTEGER NOT NULL, account TEXT NOT NULL, seq INTEGER NOT NULL, position INTEGER NOT NULL,
    PRIMARY KEY (chat, account, seq)
  ) WITHOUT ROWID;
`;

export const SELECT_MESSAGE = `SELECT *, (
    SELECT at FROM reading WHERE reading.chat = message.chat AND writer = sender AND through >= seq
    ORDER BY through LIMIT 1
  ) AS readAt, (
    SELECT at FROM arrival WHERE arrival.chat = message.chat AND arrival.seq = message.seq
  ) AS arrivedAt FROM message`;
/** What a sight shows; the first six values are those of the sight. */
export const SEEN = `chat = ?1 AND seq >= ?2 AND seq <= ?3 AND sent >= ?4 AND changed <= ?5 AND NOT EXISTS (
    SELECT * FROM hidden WHERE hidden.chat = ?1 AND account = ?6 AND hidden.seq = message.seq
  )`;

export interface FoundMessage {
  seq: number;
  client: string;
  sender: string;
  nickname: string;
  type: number;
  sent: number;
  created: number;
  born: number;
  changed: number;
  edit: string | null;
  element: string;
  readAt: number | null;
  arrivedAt: number | null;
}

export function messageRow(found: FoundMessage): Stored<MessageRow> {
  return {
    clientMsgID: found.client,
    sendID: found.sender,
    senderNickname: found.nickname,
    sendTime: found.sent,
    createTime: found.created,
    seq: found.seq,
    contentType: found.type,
    element: JSON.parse(found.element),
    born: found.born,
    order: found.changed,
    ...(found.edit ? { edit: JSON.parse(found.edit) } : undefined),
    ...(found.readAt === null ? undefined : { readAt: found.readAt }),
    ...(found.arrivedAt === null ? undefined : { arrivalTime: found.arrivedAt }),
  };
}
