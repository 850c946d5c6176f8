import type { UpdateGroupInfoInput } from "../groupOperationInputs";
import type { GroupDetails } from "../groupRecords";
import type { GroupInfoDraft, GroupManagementDraft } from "./GroupManagementDrafts";

/** What an edit changes. Spaces around the name are no change; the announcement counts as typed. */
export function groupInfoPatch(
  draft: GroupInfoDraft,
): Pick<UpdateGroupInfoInput, "name" | "announcement"> {
  const name = draft.name.trim();
  return {
    ...(name !== draft.baseName && { name }),
    ...(draft.announcement !== draft.baseAnnouncement && { announcement: draft.announcement }),
  };
}

export function groupInfoDirty(draft: GroupInfoDraft | undefined): boolean {
  return (
    draft !== undefined &&
    (draft.name !== draft.baseName || draft.announcement !== draft.baseAnnouncement)
  );
}

/** Whether the server's texts changed where the user changed them too. */
export function groupInfoConflicts(
  draft: GroupInfoDraft | undefined,
  details: GroupDetails | undefined,
): boolean {
  if (!draft || !details) return false;
  if (draft.groupCreatedAtMs !== details.createdAtMs) return true;
  const patch = groupInfoPatch(draft);
  return (
    (patch.name !== undefined && details.name !== draft.baseName) ||
    (patch.announcement !== undefined && details.announcement !== draft.baseAnnouncement)
  );
}

/** Moves an edit onto the server's present texts; what the user changed stays. */
export function rebaseGroupInfoDraft(draft: GroupInfoDraft, details: GroupDetails): void {
  if (draft.groupCreatedAtMs !== details.createdAtMs) return;
  const patch = groupInfoPatch(draft);
  if (patch.name === undefined) draft.name = details.name;
  if (patch.announcement === undefined) draft.announcement = details.announcement;
  draft.baseName = details.name;
  draft.baseAnnouncement = details.announcement;
  draft.submittedOperationId = undefined;
}

/** Whether the draft holds an invitation that has not been sent. */
export function groupInvitationDirty({
  invitees,
  reason,
  operation,
}: GroupManagementDraft): boolean {
  const sent = operation?.state === "confirmed" ? operation.invitationDraft : undefined;
  if (!sent) return invitees.length > 0 || reason !== "";
  return (
    reason !== sent.reason ||
    invitees.length !== sent.userIds.length ||
    invitees.some(({ userId }) => !sent.userIds.includes(userId))
  );
}
