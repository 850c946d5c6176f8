import { MESSAGE_SCHEMA } from "./messageSchema";

/**
 * What brings a data file from each version to the next, as it was when that version came: a step never changes, and
 * whatever changes afterwards takes another one at the end. Servers from before there were versions wrote the
 * tables of the first one, and what SQLite's tool saves of a damaged file has no version either. Rows of the tables
 * by name are JSON, and take new fields without a step.
 */
export const VERSIONS: string[] = [
  `${MESSAGE_SCHEMA}
  CREATE TABLE IF NOT EXISTS position (last INTEGER NOT NULL);
  INSERT INTO position (last) SELECT 0 WHERE NOT EXISTS (SELECT * FROM position);
  -- The position that the main file had reached when the one beside it began.
  CREATE TABLE IF NOT EXISTS whole (last INTEGER NOT NULL);
  INSERT INTO whole (last) SELECT 0 WHERE NOT EXISTS (SELECT * FROM whole)`,
];
