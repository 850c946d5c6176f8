import type { GroupDetails } from "../../core/social/groupRecords";
import type { GroupInfoDraft } from "../../core/social/workflows/GroupManagementDrafts";

/** An edit of name and announcement on its way. */
export interface GroupInfoSubmission {
  readonly operationId: string;
  /** What the group shows once the change took effect. */
  readonly name: string;
  readonly announcement: string;
  /** The texts of the draft when it was sent. */
  readonly submittedName: string;
  readonly submittedAnnouncement: string;
  /** What was known of the group when the change was confirmed. It may not show the change yet. */
  settledOver?: GroupDetails | undefined;
}

/** Whether the texts of the group differ from the draft's base only by the person's own change. */
export function isOwnGroupInfoChange(
  { settledOver, name, announcement }: GroupInfoSubmission,
  details: GroupDetails,
): boolean {
  if (settledOver) return settledOver === details;
  return details.name === name && details.announcement === announcement;
}

/** Moves the draft onto what was saved; what was typed since then stays. True when the draft changed. */
export function settleNativeGroupInfo(
  draft: GroupInfoDraft,
  submission: GroupInfoSubmission,
  details: GroupDetails,
): boolean {
  const { operationId, name, announcement } = submission;
  if (draft.submittedOperationId !== operationId) return false;
  submission.settledOver ??= details;
  const settled = {
    baseName: name,
    baseAnnouncement: announcement,
    name: draft.name === submission.submittedName ? name : draft.name,
    announcement:
      draft.announcement === submission.submittedAnnouncement ? announcement : draft.announcement,
  };
  const isChanged =
    draft.baseName !== settled.baseName ||
    draft.baseAnnouncement !== settled.baseAnnouncement ||
    draft.name !== settled.name ||
    draft.announcement !== settled.announcement;
  Object.assign(draft, settled);
  return isChanged;
}
