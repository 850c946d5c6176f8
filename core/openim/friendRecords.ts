/*
 * Turns untyped friend and friend request records into validated contacts, and string cursors into
 * offset pages and back. The page that contactPagination returns must also go to contactPage with
 * the raw list, because the next cursor is computed from it. Both record parsers throw when the
 * record does not belong to the account given.
 */
import {
  type Contact,
  ContactSchema,
  ContactUserIdSchema,
  type FriendApplication,
  FriendApplicationSchema,
} from "../social/contacts/contacts";
import { ApplicationHandleResult } from "./library/values";
import { shownAvatar, shownName } from "./people";
import { type WireRecord, wireRecord } from "./wireChecks";

export interface OffsetPage {
  offset: number;
  count: number;
}

const MAX_OFFSET = 2_147_483_647;
const MAX_MESSAGE = 1024;

/** Pages are named by the offset of their first item. `aligned`: only whole pages can be asked for. */
export function contactPagination(
  { cursor, limit }: { cursor?: string | undefined; limit: number },
  aligned = false,
): OffsetPage {
  // Anything but plain digits becomes NaN, which fails the comparison with MAX_OFFSET below.
  // Without the pattern, "" would count as 0 and open the first page.
  const offset = cursor === undefined ? 0 : /^[0-9]+$/.test(cursor) ? Number(cursor) : Number.NaN;
  const isValid =
    Number.isInteger(limit) &&
    limit >= 1 &&
    limit <= 100 &&
    offset <= MAX_OFFSET &&
    (!aligned || offset % limit === 0);
  if (!isValid) throw new Error("联系人分页参数无效。");
  return { offset, count: limit };
}

export function contactPage<Item>(
  list: unknown,
  { offset, count }: OffsetPage,
  parse: (raw: unknown) => Item,
): { items: Item[]; nextCursor?: string } {
  // Null is refused here, not read as an empty list. A list longer than asked for would make the
  // next offset unreliable.
  if (!Array.isArray(list) || list.length > count) throw new Error("联系人分页结果无效。");
  // A full page is the only sign that more may follow. If the total is an exact multiple of the
  // count, the last cursor leads to an empty page, which ends the paging.
  return {
    items: list.map(parse),
    ...(list.length === count && { nextCursor: String(offset + list.length) }),
  };
}

export function contactTarget(userId: string, ownUserId: string): string {
  const target = ContactUserIdSchema.parse(userId);
  if (target === ownUserId) throw new Error("不能对自己执行此操作。");
  return target;
}

export function parseFriend(value: unknown, ownUserId: string): Contact {
  const raw = contactRecord(value);
  if (raw.ownerUserID !== ownUserId) throw new Error("联系人不属于当前账号。");
  // A missing or null remark counts as empty and is left out; another value that is not a string
  // throws in contactText.
  const remark = raw.remark ?? "";
  return ContactSchema.parse({
    ...readPerson(raw.userID, raw.nickname, raw.faceURL),
    ...(contactText(remark) !== "" && { remark }),
  });
}

const STATUSES: ReadonlyMap<unknown, FriendApplication["status"]> = new Map([
  [ApplicationHandleResult.Unprocessed, "pending"],
  [ApplicationHandleResult.Agree, "accepted"],
  [ApplicationHandleResult.Reject, "rejected"],
]);

export function parseFriendApplication(
  value: unknown,
  ownUserId: string,
  direction: "incoming" | "outgoing",
): FriendApplication {
  const raw = contactRecord(value);
  const from = readPerson(raw.fromUserID, raw.fromNickname, raw.fromFaceURL);
  const to = readPerson(raw.toUserID, raw.toNickname, raw.toFaceURL);
  // The account must be the recipient of an incoming request and the sender of an outgoing one. A
  // request from "ann" to "me" therefore throws when "me" reads it as outgoing.
  const own = direction === "incoming" ? to : from;
  if (own.userId !== ownUserId || from.userId === to.userId) {
    throw new Error("好友申请不属于当前账号或请求方向。");
  }
  const status = STATUSES.get(raw.handleResult);
  if (!status) throw new Error("好友申请状态无效。");
  // A long text is cut, so that it does not cost the whole request.
  const message = contactText(raw.reqMsg).slice(0, MAX_MESSAGE);
  return FriendApplicationSchema.parse({
    from,
    to,
    createdAtMs: raw.createTime,
    status,
    ...(message !== "" && { message }),
  });
}

function readPerson(id: unknown, nickname: unknown, faceUrl: unknown): Contact {
  const userId = ContactUserIdSchema.parse(id);
  return {
    userId,
    displayName: shownName(contactText(nickname), userId),
    ...shownAvatar(contactText(faceUrl)),
  };
}

function contactRecord(value: unknown): WireRecord {
  return wireRecord(value, "联系人数据格式无效。");
}

function contactText(value: unknown): string {
  if (typeof value !== "string") throw new Error("联系人文字字段无效。");
  return value;
}
