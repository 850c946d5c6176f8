import type { GroupAdmissionOutcome, GroupOperationRequest } from "./groupAdmission";
import {
  type GroupMember,
  type GroupMemberPresence,
  isGroupMemberMuted,
  PERMANENT_GROUP_MUTE_END_MS,
} from "./groupMembers";
import type { GroupManagementRequest, UpdateGroupInfoInput } from "./groupOperationInputs";
import { sameGroupAvatar } from "./groupPhotoPointer";
import type { GroupDetails } from "./groupRecords";
import { isSameGeneration, targetMember } from "./groupTargets";

/** When an operation was sent, and when the call came back. */
export interface GroupMutationTiming {
  startedAtMs: number;
  settledAtMs?: number | undefined;
  /** For a mute: the end of the one before it, by the server's clock. */
  earlierMuteEndMs?: number | undefined;
}

export const muteEnd = (
  { kind, input }: GroupOperationRequest,
  presences: readonly GroupMemberPresence[],
): number | undefined =>
  kind === "member-mute" ? targetMember(input, presences)?.muteUntilMs : undefined;

export interface GroupOperationMatch {
  readonly matches: boolean;
  /** The operation was a mute that has already run out. */
  readonly expired?: true | undefined;
  /** Given for join requests and their answers. */
  readonly admissionOutcome?: GroupAdmissionOutcome | undefined;
}

/** Whether a group, read after an operation was sent, shows what the operation intended. */
export function groupMutationMatches(
  request: GroupManagementRequest,
  group: GroupDetails,
  presences: readonly GroupMemberPresence[],
  timing: GroupMutationTiming,
  now: number = Date.now(),
): GroupOperationMatch {
  const isGone = group.status === "dismissed" || group.status === "banned";
  if (group.id !== request.input.groupId || isGone) return { matches: false };
  if (request.kind !== "member-mute") return { matches: isShown(request, group, presences) };
  const member = targetMember(request.input, presences);
  if (!member) return { matches: false };
  return matchMute(request.input.mutedSeconds, member.muteUntilMs, timing, now);
}

function isShown(
  request: Exclude<GroupManagementRequest, { kind: "member-mute" }>,
  group: GroupDetails,
  presences: readonly GroupMemberPresence[],
): boolean {
  const { kind, input } = request;
  const stateOf = (userId: string) => presences.find((entry) => entry.userId === userId)?.state;
  switch (kind) {
    case "update-info":
      return isSameGeneration(group, input.groupCreatedAtMs) && showsPatch(group, input);
    case "group-mute":
      return (
        isSameGeneration(group, input.groupCreatedAtMs) &&
        group.status === (input.muted ? "muted" : "active")
      );
    case "invite":
      return input.userIds.every((userId) => stateOf(userId) === "member");
    case "remove-member":
      return stateOf(input.userId) === "not-member";
  }
  const member = targetMember(input, presences);
  if (!member) return false;
  switch (kind) {
    case "transfer-owner":
      return isSameGeneration(group, input.groupCreatedAtMs) && isOwner(group, member);
    case "member-role":
      return member.role === input.role;
    case "member-nickname":
      return (
        isSameGeneration(group, input.groupCreatedAtMs) && member.displayName === input.nickname
      );
  }
}

function isOwner(group: GroupDetails, member: GroupMember): boolean {
  return (
    member.groupId === group.id && member.userId === group.ownerUserId && member.role === "owner"
  );
}

/** Only what the patch names is compared. */
function showsPatch(group: GroupDetails, patch: UpdateGroupInfoInput): boolean {
  const keys = [
    "name",
    "announcement",
    "joinRule",
    "disableGroupFriendRequests",
    "hideMemberList",
  ] as const;
  return (
    keys.every((key) => patch[key] === undefined || patch[key] === group[key]) &&
    (patch.avatar === undefined || sameGroupAvatar(group.avatar, patch.avatar))
  );
}

/** How long the way to the server may take. */
const MUTE_TOLERANCE_MS = 2000;

/** Nothing tells how the server's clock differs from this one: its times are compared with each other alone. */
function matchMute(
  seconds: number | "permanent",
  mutedUntilMs: number | undefined,
  { settledAtMs, earlierMuteEndMs }: GroupMutationTiming,
  now: number,
): GroupOperationMatch {
  if (seconds === "permanent") return { matches: mutedUntilMs === PERMANENT_GROUP_MUTE_END_MS };
  const isMuted = isGroupMemberMuted(mutedUntilMs, now);
  if (seconds === 0) return { matches: !isMuted };
  const hasRunOut =
    settledAtMs !== undefined && now > settledAtMs + seconds * 1000 + MUTE_TOLERANCE_MS;
  if (hasRunOut && !isMuted) return { matches: true, expired: true };
  return {
    matches:
      mutedUntilMs !== undefined &&
      mutedUntilMs !== PERMANENT_GROUP_MUTE_END_MS &&
      mutedUntilMs !== earlierMuteEndMs,
  };
}
