import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import { canManageGroup } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { sameGroupApplicationDraft } from "../../../core/social/workflows/GroupAdmissionDrafts";
import { isAnswerable } from "./admissionTexts";

/** Whether the held request, and no newer one, may be answered as things were just read. */
export function canAnswerNow(
  details: GroupDetails,
  held: GroupApplication,
  read: GroupApplication | null,
): read is GroupApplication {
  return (
    canManageGroup(details) &&
    read !== null &&
    sameGroupApplicationDraft(held, read) &&
    read.status === "pending" &&
    isAnswerable(read)
  );
}
