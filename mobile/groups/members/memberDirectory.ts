import {
  type GroupMemberListFilter,
  GroupMemberSearchQuerySchema,
  type GroupMembersRequest,
} from "../../../core/social/groupMembers";
import { canManageGroup, canReadGroupMembers } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";

/** What the person has asked of the member directory. A search always goes through all members. */
export interface GroupMemberDirectory {
  /** The text of the search field. */
  readonly input: string;
  /** The text that was searched for. */
  readonly query: string | undefined;
  readonly filter: GroupMemberListFilter;
  readonly invalidQuery: boolean;
}

export type MemberDirectoryRead = Pick<GroupMembersRequest, "purpose" | "filter" | "query">;

export function createNativeGroupMemberDirectory(): GroupMemberDirectory {
  return { input: "", query: undefined, filter: "all", invalidQuery: false };
}

/** An emptied field ends the search at once. */
export function editNativeGroupMemberSearch(
  state: GroupMemberDirectory,
  input: string,
): GroupMemberDirectory {
  const query = input.trim() === "" ? undefined : state.query;
  return { ...state, input, query, invalidQuery: false };
}

export function submitNativeGroupMemberSearch(state: GroupMemberDirectory): GroupMemberDirectory {
  const checked = GroupMemberSearchQuerySchema.safeParse(state.input);
  if (!checked.success) return { ...state, invalidQuery: true };
  const query = checked.data;
  return {
    input: query ?? "",
    query,
    filter: query === undefined ? state.filter : "all",
    invalidQuery: false,
  };
}

export function filterNativeGroupMembers(
  state: GroupMemberDirectory,
  filter: GroupMemberListFilter,
): GroupMemberDirectory {
  return state.query !== undefined && filter !== "all" ? state : { ...state, filter };
}

/** Ordinary members of such a group see its owner and administrators only. */
export function hidesMembers(details: GroupDetails): boolean {
  return details.hideMemberList === true && !canManageGroup(details);
}

/** What to ask the session for; nothing while the account may not read the members. */
export function memberDirectoryRead(
  groupId: string,
  details: GroupDetails | undefined,
  { filter, query }: GroupMemberDirectory,
): MemberDirectoryRead | undefined {
  if (details?.id !== groupId || !canReadGroupMembers(details)) return undefined;
  const purpose = "member-directory";
  if (hidesMembers(details)) return { purpose, filter: "administrators" };
  return { purpose, filter, ...(query !== undefined && { query }) };
}
