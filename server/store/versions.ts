import { MESSAGE_SCHEMA } from "./messageSchema";

/** A table for `DiskTable`. Steps are made with it, so it never changes either. */
const rowTable = (name: string) => `
  CREATE TABLE IF NOT EXISTS "${name}" (
    first TEXT NOT NULL, second TEXT NOT NULL, position INTEGER NOT NULL, row TEXT NOT NULL,
    UNIQUE (first, second)
  );`;

/**
 * Older servers left requests open that a friendship had settled, and ended friendships on one side only. The other
 * side still tells which requests it had settled, so these come first.
 */
export const MEND_FRIENDSHIPS = `
  UPDATE friendApplication SET row = json_set(row, '$.handleResult', 1)
  WHERE json_extract(row, '$.handleResult') = 0 AND EXISTS (
    SELECT * FROM friend WHERE friend.first = friendApplication.second AND friend.second = friendApplication.first
    AND json_extract(friend.row, '$.createTime') >= json_extract(friendApplication.row, '$.createTime')
  );
  DELETE FROM friend WHERE NOT EXISTS (
    SELECT * FROM friend AS other WHERE other.first = friend.second AND other.second = friend.first
  )`;

/**
 * What brings a data file from each version to the next, as it was when that version came: a step never changes, and
 * whatever changes afterwards takes another one at the end, a new table too. Rows of the tables by name are JSON, and
 * take new fields without a step. `takeOver` fills these tables after all steps: what changes their rows has to run
 * there once more.
 *
 * The first two also meet files that have all their tables: those of servers from before there were versions, and
 * what was saved of a damaged file without its version.
 */
export const VERSIONS: string[] = [
  `${MESSAGE_SCHEMA}
  CREATE TABLE IF NOT EXISTS position (last INTEGER NOT NULL);
  INSERT INTO position (last) SELECT 0 WHERE NOT EXISTS (SELECT * FROM position);
  -- The position that the main file had reached when the write-ahead log began.
  CREATE TABLE IF NOT EXISTS whole (last INTEGER NOT NULL);
  INSERT INTO whole (last) SELECT 0 WHERE NOT EXISTS (SELECT * FROM whole)`,

  `${rowTable("instance")}
  ${rowTable("account")}
  ${rowTable("session")}
  ${rowTable("receipt")}
  CREATE INDEX IF NOT EXISTS "receipt by at" ON receipt (json_extract(row, '$.at'));
  ${rowTable("friend")}
  ${rowTable("block")}
  ${rowTable("contactNews")}
  ${rowTable("friendApplication")}
  ${rowTable("view")}
  ${rowTable("group")}
  ${rowTable("member")}
  ${rowTable("groupApplication")}
  ${rowTable("organization")}
  ${rowTable("pin")}
  ${rowTable("report")}
  ${rowTable("deletion")}
  ${rowTable("media")}
  CREATE INDEX IF NOT EXISTS "media by state" ON media (json_extract(row, '$.state'));
  ${rowTable("pushDevice")}
  ${rowTable("relayBinding")}
  ${MEND_FRIENDSHIPS}`,

  // Servers from before it don't see that a later one holds the folder, and must not read the data beside it.
  "",

  `-- When messages came, by a clock that was put back: those before them bear a later time.
  CREATE TABLE IF NOT EXISTS arrival (
    chat INTEGER NOT NULL, seq INTEGER NOT NULL, at INTEGER NOT NULL,
    PRIMARY KEY (chat, seq)
  ) WITHOUT ROWID`,
];
