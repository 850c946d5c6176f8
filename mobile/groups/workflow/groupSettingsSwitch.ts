import type { GroupOperationRequest } from "../../../core/social/groupAdmission";

export type GroupSettingsKey = "groupMute" | "disableGroupFriendRequests" | "hideMemberList";

/** What every switch of a group names: its generation, and the id of the operation. */
export interface GroupSettingsBase {
  readonly groupId: string;
  readonly groupCreatedAtMs: number;
  readonly clientOperationId: string;
}

export function groupSettingsRequest(
  key: GroupSettingsKey,
  value: boolean,
  base: GroupSettingsBase,
): GroupOperationRequest {
  return key === "groupMute"
    ? { kind: "group-mute", input: { ...base, muted: value } }
    : { kind: "update-info", input: { ...base, [key]: value } };
}
