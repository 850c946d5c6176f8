import type { Database } from "./Database";

const time = (path: string) => `datetime(json_extract(row, '${path}') / 1000, 'unixepoch')`;
const nameOf = (userID: string) =>
  `(SELECT json_extract(row, '$.displayName') FROM account WHERE first = ${userID})`;
/**
 * What people wrote, on one line: a terminal obeys some characters, and would show rows that are not there. JSON
 * itself leaves those of the second kind as they are.
 */
const quoted = (text: string) =>
  [0x84, 0x85, 0x8d, 0x90, 0x98, 0x9b, 0x9d, 0x9e, 0x9f].reduce(
    (sql, code) => `replace(${sql}, char(${code}), '\\u00${code.toString(16)}')`,
    `json_quote(${text})`,
  );

const VIEWS = {
  open_reports: `SELECT
    ${time("$.report.createdAt")} AS reported,
    ${quoted(nameOf("report.first"))} AS reporter,
    json_extract(row, '$.report.reason') AS reason,
    ${quoted("json_extract(row, '$.report.details')")} AS details,
    json_extract(row, '$.report.target.kind') AS kind,
    ${quoted(`coalesce(
      ${nameOf("json_extract(report.row, '$.report.target.userId')")},
      (SELECT json_extract(row, '$.groupName') FROM "group"
       WHERE first = json_extract(report.row, '$.report.target.groupId')),
      nullif(json_extract(row, '$.report.evidence'), ''),
      -- Earlier versions kept no excerpt.
      (SELECT nickname || ': ' || element FROM message JOIN chat ON chat = id
       WHERE name = json_extract(row, '$.report.target.conversation.conversationId')
       AND seq = json_extract(row, '$.report.target.message.sequence'))
    )`)} AS about
  FROM report WHERE json_extract(row, '$.report.status') = 'open'`,

  deletion_requests: `SELECT
    ${time("$.status.createdAt")} AS requested,
    ${quoted(nameOf("json_extract(deletion.row, '$.userID')"))} AS name,
    json_extract(row, '$.status.status') AS status
  FROM deletion`,
};

/**
 * For whoever keeps the server and looks into its file; the server itself never reads them. A file that an earlier
 * version made gets them as they are now.
 */
export function makeKeepersViews(database: Database): void {
  const known = database.prepare("SELECT sql FROM sqlite_master WHERE type = 'view' AND name = ?");
  for (const [name, select] of Object.entries(VIEWS)) {
    const sql = `CREATE VIEW ${name} AS ${select}`;
    const earlier = known.get([name]) as { sql: string } | undefined;
    if (earlier?.sql !== sql) database.execute(`DROP VIEW IF EXISTS ${name}; ${sql}`);
  }
}
