import { type GroupApplication, sameGroupApplication } from "../groupApplicationRecords";
import type { GroupMember } from "../groupMembers";
import type { GroupOperationRecord } from "./GroupManagementDrafts";

export interface GroupAdmissionReceiptView {
  readonly groupId: string;
  readonly operationId?: string | undefined;
  readonly page: "confirm" | "join" | "rule" | "application";
  readonly application?: GroupApplication | undefined;
}

/** Whether a screen about joining shows the receipt of an operation. */
export function showGroupAdmissionReceipt(
  record: GroupOperationRecord | undefined,
  { groupId, operationId, page, application }: GroupAdmissionReceiptView,
): boolean {
  if (!record) return false;
  const { kind, input } = record.request;
  if (input.groupId !== groupId || input.clientOperationId !== operationId) return false;
  switch (page) {
    case "confirm":
      return true;
    case "join":
      return kind === "join";
    case "rule":
      return kind === "update-info" && input.joinRule !== undefined;
    default:
      return (
        kind === "respond-application" &&
        application?.groupId === groupId &&
        sameGroupApplication(application, input.application)
      );
  }
}

export interface GroupMutationReceiptView {
  readonly groupId: string;
  readonly page: "summary" | "confirm" | "edit" | "invite" | "member" | (string & {});
  readonly operationId?: string | undefined;
  readonly target?: Pick<GroupMember, "groupId" | "userId" | "joinedAtMs"> | undefined;
  readonly groupCreatedAtMs?: number | undefined;
}

/** Whether a management screen shows it. What is not confirmed concerns every page of the group. */
export function showGroupMutationReceipt(
  record: GroupOperationRecord | undefined,
  view: GroupMutationReceiptView,
): boolean {
  if (!record || record.request.input.groupId !== view.groupId) return false;
  if (record.state !== "confirmed") return true;
  const { kind, input } = record.request;
  const isAsked = input.clientOperationId === view.operationId;
  switch (view.page) {
    case "confirm":
      return isAsked;
    case "edit":
      return kind === "update-info" && isAsked;
    case "invite":
      return kind === "invite" && isAsked;
    case "member":
      return concernsMember(record, view);
    default:
      return false;
  }
}

function concernsMember(
  { request }: GroupOperationRecord,
  { groupId, target, groupCreatedAtMs }: GroupMutationReceiptView,
): boolean {
  if (target?.groupId !== groupId) return false;
  switch (request.kind) {
    case "remove-member":
    case "member-mute":
    case "member-role":
    case "member-nickname":
    case "transfer-owner":
      break;
    default:
      return false;
  }
  const { userId, joinedAtMs } = request.input;
  if (userId !== target.userId || joinedAtMs !== target.joinedAtMs) return false;
  const generation =
    request.kind === "member-nickname" ? request.input.groupCreatedAtMs : undefined;
  return generation === undefined || generation === groupCreatedAtMs;
}
