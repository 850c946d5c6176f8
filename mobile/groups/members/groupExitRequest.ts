import { CoreError } from "../../../core/kernel/CoreError";
import { type GroupExitInput, groupExitAllowed } from "../../../core/social/groupExit";
import type { GroupDetails } from "../../../core/social/groupRecords";

/** The owner dismisses a group, everybody else leaves it. Fails when the account can do neither now. */
export function nativeGroupExitRequest(
  { id, createdAtMs, selfMember, ...group }: GroupDetails,
  selfUserId: string,
  clientOperationId: string,
): GroupExitInput {
  const request: GroupExitInput = {
    action: selfMember?.role === "owner" ? "dismiss" : "quit",
    groupId: id,
    clientOperationId,
    groupCreatedAtMs: createdAtMs,
    joinedAtMs: selfMember?.joinedAtMs ?? 0,
  };
  if (!groupExitAllowed(request, { id, createdAtMs, selfMember, ...group }, selfUserId)) {
    throw new CoreError("INVALID_GROUP", "群组或成员身份已变化，请重新核对后确认。");
  }
  return request;
}
