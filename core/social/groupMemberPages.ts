import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { boundedText, pageCursor, timeMs } from "../kernel/fields";
import { selectPageRows } from "../kernel/PageIndex";
import {
  GroupIdSchema,
  type GroupMember,
  type GroupMemberListFilter,
  GroupMemberListFilterSchema,
  type GroupMembersRequest,
  GroupMembersRequestSchema,
} from "./groupMembers";
import type { GroupDetails } from "./groupRecords";

export function matchesGroupMemberFilter(
  member: Pick<GroupMember, "role">,
  filter: GroupMemberListFilter = "all",
): boolean {
  return filter === "all" || member.role !== "member";
}

/** Compares in capitals: what a small letter looks like depends on those beside it, as with "ς" and "σ". */
export function matchesGroupMemberQuery(
  { displayName }: Pick<GroupMember, "displayName">,
  query = "",
): boolean {
  return displayName.toUpperCase().includes(query.toUpperCase());
}

/** Filters a loaded member list while the user types. */
export function selectMatchingGroupMembers(
  query: string | undefined,
): (members: readonly GroupMember[]) => readonly GroupMember[] {
  return selectPageRows((member: GroupMember) =>
    matchesGroupMemberQuery(member, query) ? member : undefined,
  );
}

/** True when the page would show an ordinary member a list that the group hides. */
export function groupMemberPageExceedsDirectoryScope(
  { purpose, filter }: GroupMembersRequest,
  { hideMemberList, selfMember }: GroupDetails,
): boolean {
  return (
    purpose === "member-directory" &&
    filter !== "administrators" &&
    hideMemberList === true &&
    selfMember?.role === "member"
  );
}

/** "sdk" is the device's own member list, "server" the server's search. */
export type GroupMemberSource = "sdk" | "server";

/** The generation of the group and the account's own membership that a list was read for. */
const StampSchema = z.object({ groupCreatedAtMs: timeMs, selfJoinedAtMs: timeMs });
export type GroupMemberStamp = z.infer<typeof StampSchema>;

/** The order of the keys is the order in which they are written. */
const MemberCursorSchema = z
  .object({
    groupCreatedAtMs: timeMs,
    selfJoinedAtMs: timeMs,
    version: z.literal(2),
    source: z.enum(["sdk", "server"]),
    scopeKey: z.string().min(1),
    groupId: GroupIdSchema,
    filter: GroupMemberListFilterSchema,
    query: boundedText(0, 256),
    limit: z.number().int().min(1).max(100),
    offset: z.number().int().min(0).max(2_147_483_647),
  })
  .strict();
type MemberCursor = z.infer<typeof MemberCursorSchema>;

export interface GroupMemberPagination {
  readonly params: { offset: number; count: number };
  /** The cursor behind a page of so many rows; undefined behind the last page. */
  nextCursor(rowCount: number): string | undefined;
}

/** Where a page begins. A cursor of other conditions is refused, so that no list is a mixture. */
export function groupMemberPagination(
  request: GroupMembersRequest,
  scopeKey: string,
  stamp: GroupMemberStamp,
  source: GroupMemberSource = "sdk",
): GroupMemberPagination {
  const {
    groupId,
    limit,
    filter = "all",
    query = "",
    cursor,
  } = GroupMembersRequestSchema.parse(request);
  const { groupCreatedAtMs, selfJoinedAtMs } = StampSchema.parse(stamp);
  const start: MemberCursor = {
    groupCreatedAtMs,
    selfJoinedAtMs,
    version: 2,
    source,
    scopeKey,
    groupId,
    filter,
    query,
    limit,
    offset: 0,
  };
  const offset = cursor === undefined ? 0 : readOffset(cursor, start);
  return {
    params: { offset, count: limit },
    nextCursor: (rowCount) => {
      if (!Number.isInteger(rowCount) || rowCount < 0 || rowCount > limit) {
        throw new Error("群成员分页结果无效。");
      }
      if (rowCount < limit) return undefined;
      const next = MemberCursorSchema.parse({ ...start, offset: offset + limit });
      return pageCursor.parse(JSON.stringify(next));
    },
  };
}

function readOffset(text: string, expected: MemberCursor): number {
  const cursor = MemberCursorSchema.safeParse(parseJson(text)).data;
  const isSameList =
    cursor !== undefined &&
    JSON.stringify({ ...cursor, offset: 0 }) === JSON.stringify(expected) &&
    cursor.offset % cursor.limit === 0;
  if (isSameList) return cursor.offset;
  throw new CoreError("GROUP_MEMBER_PAGE_CHANGED", "群成员分页条件已变化，请重新加载。");
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
