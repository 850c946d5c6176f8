import { z } from "zod";
import { type OpenImUserRequest, requestOpenImUser } from "../../api/openImRest";
import { CoreError } from "../../kernel/CoreError";
import type { ImLoginRequest } from "../../session/state/ImClient";
import { GroupIdSchema, GroupMemberSearchQuerySchema } from "../groupMembers";

export interface ServerMemberSearch
  extends Pick<OpenImUserRequest, "transport" | "assertCurrent" | "operationId"> {
  readonly request: ImLoginRequest;
  readonly groupId: string;
  readonly query: string;
  readonly offset: number;
  readonly limit: number;
}

const MAX_COUNT = 2_147_483_647;
const MAX_RESPONSE_BYTES = 1_048_576;

const SearchSchema = z.object({
  groupId: GroupIdSchema,
  query: GroupMemberSearchQuerySchema,
  limit: z.number().int().min(1).max(100),
  offset: z.number().int().min(0).max(MAX_COUNT),
});

const AnswerSchema = z.object({
  total: z.number().int().min(0).max(MAX_COUNT),
  members: z.array(z.unknown()).max(100).nullable(),
});

/** One page of the members whose name holds the query, as raw records. */
export async function readServerGroupMemberSearch(
  search: ServerMemberSearch,
): Promise<readonly unknown[]> {
  const { request, transport, assertCurrent, operationId } = search;
  const { groupId, query, limit, offset } = SearchSchema.parse(search);
  const isOffered = request.capabilities?.groupMemberSearchProtocol === 1;
  if (query === undefined || offset % limit !== 0 || !isOffered) {
    throw new Error("当前服务器尚未启用完整群成员搜索。");
  }
  const { data } = await requestOpenImUser({
    request,
    path: "/group/get_group_member_list",
    body: {
      groupID: groupId,
      keyword: query,
      anyCase: true,
      pagination: { pageNumber: offset / limit + 1, showNumber: limit },
    },
    transport,
    assertCurrent,
    operationId,
    maxResponseBytes: MAX_RESPONSE_BYTES,
  });
  const { total, members } = AnswerSchema.parse(data);
  const entries = members ?? [];
  // A page of another length belongs to another list than the pages before it.
  if (entries.length !== Math.min(limit, Math.max(0, total - offset))) throw memberListChanged();
  return entries;
}

export function memberListChanged(): CoreError {
  return new CoreError("GROUP_MEMBER_PAGE_CHANGED", "群成员搜索目录已变化，请重新加载。");
}
