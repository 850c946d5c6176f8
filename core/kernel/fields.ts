import { z } from "zod";
import { MAX_TIME_MS } from "./limits";

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

/** The 36-character form of any version; stored as given. */
export const uuid = z.string().regex(UUID);

export function isUuid(value: unknown): value is string {
  return typeof value === "string" && UUID.test(value);
}

/** An opaque id of 1 to 256 characters: users, groups, messages. */
export const idText = z.string().min(1).max(256);
export const userId = idText;
export const groupId = idText;

/** Milliseconds since the epoch. */
export const timeMs = z.number().int().min(0).max(MAX_TIME_MS);
/** Milliseconds since the epoch of something that has happened: the creation of a group, a membership. */
export const positiveTimeMs = z.number().int().min(1).max(MAX_TIME_MS);

/** Whole numbers that a double holds exactly. */
export const countNumber = z.number().int().min(0).max(Number.MAX_SAFE_INTEGER);
export const positiveNumber = z.number().int().min(1).max(Number.MAX_SAFE_INTEGER);

/** A text whose surrounding white space is removed before its length is checked. */
export function trimmedText(min: number, max: number) {
  return z.string().trim().min(min).max(max);
}

/**
 * What somebody calls a person or a group. Servers refuse names with tabs, three blanks in a row, or marks that turn the
 * text around, and nobody sees that these are at fault.
 */
export function newName(max: number) {
  const clean = (text: string) =>
    text.replace(/[\u202a-\u202e\u2066-\u2069]/g, "").replace(/\s{3,}|[\t\n\v\f\r]/g, " ");
  return z.string().transform(clean).pipe(trimmedText(1, max));
}

export function boundedText(min: number, max: number) {
  return z.string().min(min).max(max);
}

/** The SHA-256 digest of some bytes, and the form of the messaging service's user ids. */
export const hexDigest = z.string().regex(/^[0-9a-f]{64}$/);

/** The position of a next page, opaque to the reader. */
export const pageCursor = boundedText(1, 2048);

/** Any text the URL parser takes as an absolute address. */
export const absoluteUrl = z.string().refine(isAbsoluteUrl);

export function isAbsoluteUrl(text: string): boolean {
  try {
    new URL(text);
    return true;
  } catch {
    return false;
  }
}

/** True when no two items have the same key. */
export function areDistinct<Item>(items: readonly Item[], keyOf: (item: Item) => unknown): boolean {
  return new Set(items.map(keyOf)).size === items.length;
}
