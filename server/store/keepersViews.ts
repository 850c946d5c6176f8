import type { Database } from "./Database";

const time = (path: string) => `datetime(json_extract(row, '${path}') / 1000, 'unixepoch')`;
const nameOf = (userID: string) =>
  `(SELECT json_extract(row, '$.displayName') FROM account WHERE first = ${userID})`;

const VIEWS = {
  open_reports: `SELECT
    ${time("$.report.createdAt")} AS reported,
    ${nameOf("report.first")} AS reporter,
    json_extract(row, '$.report.reason') AS reason,
    json_extract(row, '$.report.details') AS details,
    json_extract(row, '$.report.target.kind') AS kind,
    coalesce(
      ${nameOf("json_extract(report.row, '$.report.target.userId')")},
      (SELECT json_extract(row, '$.groupName') FROM "group"
       WHERE first = json_extract(report.row, '$.report.target.groupId')),
      nullif(json_extract(row, '$.report.evidence'), ''),
      -- Earlier versions kept no excerpt.
      (SELECT nickname || ': ' || element FROM message JOIN chat ON chat = id
       WHERE name = json_extract(row, '$.report.target.conversation.conversationId')
       AND seq = json_extract(row, '$.report.target.message.sequence'))
    ) AS about
  FROM report WHERE json_extract(row, '$.report.status') = 'open'`,

  deletion_requests: `SELECT
    ${time("$.status.createdAt")} AS requested,
    ${nameOf("json_extract(deletion.row, '$.userID')")} AS name,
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
    if (earlier?.sql !== sql) database.create(`DROP VIEW IF EXISTS ${name}; ${sql}`);
  }
}
