import type { z } from "zod";
import { HomeError } from "../failures";
import type { Hub } from "../Hub";
import { parseJson } from "../json";
import type { AccountRow, SessionRow, Stored } from "../store/records";

/** One request to the home server, its path taken apart. */
export interface HomeRequest {
  hub: Hub;
  /** Where the client reached the server. */
  origin: string;
  /** The client's own network address; "" in the same process. */
  address: string;
  path: string;
  params: Record<string, string>;
  query: URLSearchParams;
  headers: Headers;
  /** The body as text, or into a file; longer than the limit is refused before it is read whole. */
  readText(limit: number): Promise<string>;
  saveBody(path: string, limit: number, signal: AbortSignal): Promise<void>;
}

/** The same, from a signed-in account. */
export interface AccountRequest extends HomeRequest {
  account: Stored<AccountRow>;
  session: Stored<SessionRow>;
  /** Once the body is there it has been asked; ask again after any longer wait, before a change. */
  assertSignedIn(): void;
}

/** A record to answer with; nothing gives 204. */
export type Answer = object | undefined | Response;

export interface Route {
  method: "GET" | "POST";
  path: string;
  isOpen: boolean;
  run(request: AccountRequest): Promise<Answer> | Answer;
}

const JSON_LIMIT = 1024 * 1024;

/** For everyone who reaches the server. */
export function openRoute(
  method: Route["method"],
  path: string,
  run: (request: HomeRequest) => Promise<Answer> | Answer,
): Route {
  return { method, path, isOpen: true, run };
}

/** For signed-in accounts. */
export function accountRoute(
  method: Route["method"],
  path: string,
  run: (request: AccountRequest) => Promise<Answer> | Answer,
): Route {
  return { method, path, isOpen: false, run };
}

export async function readBody<Schema extends z.ZodTypeAny>(
  request: HomeRequest,
  schema: Schema,
  limit = JSON_LIMIT,
): Promise<z.infer<Schema>> {
  const checked = schema.safeParse(parseJson(await request.readText(limit)));
  if (!checked.success) throw new HomeError(400, "VALIDATION_ERROR");
  return checked.data;
}

/** The next page of what is left; its cursor names its last item. */
export function cutPage<Item>(
  left: readonly Item[],
  limit: number,
  cursorOf: (item: Item) => string,
): { items: Item[]; nextCursor?: string } {
  const items = left.slice(0, limit);
  const last = items.at(-1);
  return last && left.length > limit ? { items, nextCursor: cursorOf(last) } : { items };
}

/** For lists that nothing is ever taken from. In others the item that a cursor names may be gone. */
export function itemsAfter<Item>(
  items: readonly Item[],
  cursor: string | null | undefined,
  cursorOf: (item: Item) => string,
): Item[] {
  return cursor
    ? items.slice(items.findIndex((item) => cursorOf(item) === cursor) + 1)
    : [...items];
}

export function readLimit(query: URLSearchParams, max: number): number {
  const limit = Number(query.get("limit") ?? max);
  if (!Number.isInteger(limit) || limit < 1 || limit > max) {
    throw new HomeError(400, "VALIDATION_ERROR");
  }
  return limit;
}
