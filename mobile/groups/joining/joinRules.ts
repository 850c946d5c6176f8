import type { GroupInvitation } from "../../../core/social/contacts/groupInvitationLink";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import type { GroupDetails } from "../../../core/social/groupRecords";
import type { GroupOperationRecord } from "../../../core/social/workflows/GroupManagementDrafts";

/** The account's latest request still waits for its answer. */
export const isWaiting = (
  { joinRule }: Pick<GroupDetails, "joinRule">,
  own: GroupApplication | null | undefined,
): boolean => joinRule !== "direct" && own?.status === "pending" && own.requestId !== undefined;

export const isClosed = ({ status }: Pick<GroupDetails, "status">): boolean =>
  status === "banned" || status === "dismissed";

/** The generation of the group that the person means: of the request sent, or of the invitation opened. */
export function expectedGeneration(
  groupId: string,
  operation: GroupOperationRecord | undefined,
  joinOperationId: string | undefined,
  invitation: GroupInvitation | undefined,
): number | undefined {
  const request = operation?.request;
  if (request?.kind === "join" && request.input.clientOperationId === joinOperationId) {
    return request.input.groupCreatedAtMs;
  }
  return invitation?.groupId === groupId ? invitation.groupCreatedAtMs : undefined;
}

/** Whether the group may be joined, as it was just read. */
export function canJoinNow(
  details: GroupDetails,
  own: GroupApplication | null,
  expected: number | undefined,
): boolean {
  return (
    (expected === undefined || expected === details.createdAtMs) &&
    details.membership === "not-joined" &&
    details.joinRule !== undefined &&
    !isClosed(details) &&
    !isWaiting(details, own)
  );
}
