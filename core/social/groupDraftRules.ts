import type { GroupInfoDraft, GroupManagementDraft } from "./GroupManagementDrafts";
import type { GroupOperationRequest } from "./groupAdmission";
import type { UpdateGroupInfoInput } from "./groupPermissions";
import type { GroupDetails } from "./groupRecords";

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

/** Switches are reported where they stand, without a receipt of their own. */
export function isGroupSettingsSwitch(request: GroupOperationRequest | undefined): boolean {
  if (request?.kind === "group-mute") return true;
  if (request?.kind !== "update-info") return false;
  const { disableGroupFriendRequests, hideMemberList } = request.input;
  return disableGroupFriendRequests !== undefined || hideMemberList !== undefined;
}

/** A switch of one generation and nothing else: when it already stands so, nothing is sent. */
export function isBoundGroupSettingsSwitch(request: GroupOperationRequest): boolean {
  if (request.kind === "group-mute") return request.input.groupCreatedAtMs !== undefined;
  if (request.kind !== "update-info") return false;
  const { input } = request;
  const switches = [input.disableGroupFriendRequests, input.hideMemberList];
  const others = [input.name, input.announcement, input.avatar, input.joinRule];
  return (
    input.groupCreatedAtMs !== undefined &&
    switches.filter((value) => value !== undefined).length === 1 &&
    others.every((value) => value === undefined)
  );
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
