import { z } from "zod";
import type { PageInput } from "./contract";

/** What asks for one page of at most 100 items; each list bounds its own cursor. */
export function pageInput(cursor: z.ZodString) {
  return z.object({ limit: z.number().int().min(1).max(100), cursor: cursor.optional() }).strict();
}

export function pageQuery({ limit, cursor }: PageInput): string {
  return cursor === undefined
    ? `?limit=${limit}`
    : `?limit=${limit}&cursor=${encodeURIComponent(cursor)}`;
}
