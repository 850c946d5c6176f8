const time = (path: string) => `datetime(json_extract(row, '${path}') / 1000, 'unixepoch')`;
const nameOf = (userID: string) =>
  `(SELECT json_extract(row, '$.displayName') FROM account WHERE first = ${userID})`;

/** For whoever keeps the server and looks into its file; the server itself never reads them. */
export const KEEPERS_VIEWS = `
  CREATE VIEW IF NOT EXISTS open_reports AS
  SELECT
    ${time("$.report.createdAt")} AS reported,
    ${nameOf("report.first")} AS reporter,
    json_extract(row, '$.report.reason') AS reason,
    json_extract(row, '$.report.details') AS details,
    json_extract(row, '$.report.target.kind') AS kind,
    coalesce(
      ${nameOf("json_extract(report.row, '$.report.target.userId')")},
      (SELECT json_extract(row, '$.groupName') FROM "group"
       WHERE first = json_extract(report.row, '$.report.target.groupId')),
      (SELECT nickname || ': ' || element FROM message JOIN chat ON chat = id
       WHERE name = json_extract(row, '$.report.target.conversation.conversationId')
       AND seq = json_extract(row, '$.report.target.message.sequence'))
    ) AS about
  FROM report WHERE json_extract(row, '$.report.status') = 'open';

  CREATE VIEW IF NOT EXISTS deletion_requests AS
  SELECT
    ${time("$.status.createdAt")} AS requested,
    ${nameOf("json_extract(deletion.row, '$.userID')")} AS name,
    json_extract(row, '$.status.status') AS status
  FROM deletion;
`;
