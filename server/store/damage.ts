import { StartError } from "../failures";

/** Whether a failure comes from a data file that was changed from outside, or by a failing disk. */
export function isDamage(error: unknown): boolean {
  const { code = "", message = "" } = (error ?? {}) as { code?: string; message?: string };
  // Rows are JSON, for SQLite too; whatever people send is parsed elsewhere, without failures.
  const isRow = error instanceof SyntaxError || message === "malformed JSON";
  return isRow || /^SQLITE_(NOTADB|CORRUPT)/.test(code);
}

export function damaged(path: string): StartError {
  return new StartError(
    `${path} is damaged, so the server can't start. Nothing in it was changed. ` +
      `Put a copy from before in its place, and remove the files beside it that end in -wal and -shm. ` +
      "The README says how to save what can be read where there is no copy.",
  );
}
