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
}

/** Moves the draft onto what was saved; what was typed since then stays. True when the draft changed. */
export function settleNativeGroupInfo(
  draft: GroupInfoDraft,
  submission: GroupInfoSubmission,
): boolean {
  const { operationId, name, announcement } = submission;
  if (draft.submittedOperationId !== operationId) return false;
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
