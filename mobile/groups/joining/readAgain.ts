import type { RefObject } from "react";
import type { AdmissionCheck } from "./AdmissionGuard";
import type { AdmissionRead } from "./useAdmissionRead";

const ATTEMPTS = 5;
const DRAWN_MS = 50;

/**
 * Reads once more for the page as it is now: an event of any group gives the page another reader, and what the older
 * one reads no longer counts.
 */
export async function readAgain<Value>(
  latest: RefObject<Pick<AdmissionRead<Value>, "refresh" | "error">>,
  check: AdmissionCheck,
): Promise<{ readonly value: Value } | undefined> {
  for (let attempt = 0; attempt < ATTEMPTS && check(); attempt += 1) {
    const read = await latest.current.refresh();
    if (read || !check()) return check() ? read : undefined;
    // Time for the page to be drawn anew; a failure that it then shows is the answer.
    await new Promise((drawn) => setTimeout(drawn, DRAWN_MS));
    if (latest.current.error) return undefined;
  }
  return undefined;
}
