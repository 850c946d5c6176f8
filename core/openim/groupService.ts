import { type OpenImUserRequest, requestOpenImUser } from "../api/openImRest";
import type { ImLoginRequest } from "../session/state/ImClient";
import type { GroupApplication } from "../social/groupApplicationRecords";
import { parseApplicationLookup } from "./groupApplications";
import { type GroupInfo, parseGroupInfo } from "./groupRecords";
import { isWireRecord } from "./wireChecks";

/** The login, and the way by which its calls go straight to the messaging service, past the library. */
export interface ServiceAccess extends Pick<OpenImUserRequest, "transport" | "assertCurrent"> {
  readonly request: ImLoginRequest;
}

const MAX_APPLICATION_BYTES = 1_048_576;

/** The library only knows the groups of the account; the service knows the others. */
export async function readUnjoinedGroup(
  access: ServiceAccess,
  groupId: string,
): Promise<GroupInfo> {
  const { data } = await requestOpenImUser({
    ...access,
    path: "/group/get_groups_info",
    body: { groupIDs: [groupId] },
    operationId: "velmar.group.admission.preview",
  });
  const records = isWireRecord(data) ? data.groupInfos : undefined;
  if (!Array.isArray(records) || records.length !== 1) {
    throw new Error("没有找到此群组，请刷新群组列表。");
  }
  return parseGroupInfo(records[0], groupId);
}

/** The library only keeps the applications that it was told of. Null when there is none. */
export async function lookupGroupApplication(
  access: ServiceAccess,
  groupId: string,
  userId: string,
  signal: AbortSignal,
): Promise<GroupApplication | null> {
  try {
    const response = await requestOpenImUser({
      ...access,
      path: "/group/get_specified_user_group_request_info",
      body: { groupID: groupId, userID: userId },
      operationId: "velmar.group.application.read",
      maxResponseBytes: MAX_APPLICATION_BYTES,
      signal,
    });
    return parseApplicationLookup(response, groupId, userId, access.request.im.userId);
  } catch {
    throw new Error("申请信息暂未确认，请重试查询。");
  }
}

/** Refused with a failure of its own where the server has no such mute, or has it switched off. */
export async function muteGroupMemberPermanently(
  access: ServiceAccess,
  groupId: string,
  userId: string,
  operationId: string,
): Promise<void> {
  await requestOpenImUser({
    ...access,
    path: "/group/velmar_mute_member_permanently",
    body: { groupID: groupId, userID: userId },
    operationId,
  });
}
