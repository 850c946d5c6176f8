import { StartError } from "../failures";

/** Whether a failure comes from a data file that was changed from outside, or by a failing disk. */
export function isDamage(error: unknown): boolean {
  const code = (error as { code?: string } | undefined)?.code ?? "";
  // Rows are JSON; whatever people send is parsed elsewhere, without failures.
  return error instanceof SyntaxError || /^SQLITE_(NOTADB|CORRUPT)/.test(code);
}

export function damaged(path: string): StartError {
  return new StartError(
    `${path} is damaged, so the server can't start. Nothing in it was changed. ` +
      `Put a copy from before in its place, and remove the files beside it that end in -wal and -shm. ` +
      "The README says how to save what can be read where there is no copy.",
  );
}
