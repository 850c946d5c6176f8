/** For whoever keeps the server and looks into its file. */
export const KEEPERS_VIEWS = `
  DROP VIEW IF EXISTS open_reports;
  CREATE VIEW open_reports AS SELECT 1;
`;
