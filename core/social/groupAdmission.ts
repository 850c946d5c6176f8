import {
  type GroupApplication,
  type RequestJoinGroupInput,
  type RespondGroupApplicationInput,
  sameGroupApplication,
} from "./groupApplicationRecords";
import type { GroupMemberPresence } from "./groupMembers";
import {
  type GroupMutationTiming,
  type GroupOperationMatch,
  groupMutationMatches,
} from "./groupMutationMatching";
import { type GroupManagementRequest, groupMutationTargetIds } from "./groupOperationInputs";
import { canManageGroup, groupManagementAllowed } from "./groupPermissions";
import type { GroupDetails } from "./groupRecords";
import { isSameGeneration } from "./groupTargets";

/** Any change of a group or of the account's membership that is sent, and later looked for in the group. */
export type GroupOperationRequest =
  | GroupManagementRequest
  | { readonly kind: "join"; readonly input: RequestJoinGroupInput }
  | { readonly kind: "respond-application"; readonly input: RespondGroupApplicationInput };

export interface GroupOperationReading {
  readonly details: GroupDetails;
  /** The users that the operation touches; empty when the account is not in the group. */
  readonly members: readonly GroupMemberPresence[];
  /** For a join the account's own request, for an answer the answered one. */
  readonly application?: GroupApplication | null | undefined;
  readonly instanceId?: string | undefined;
  readonly actorUserId?: string | undefined;
}

export type GroupAdmissionOutcome =
  | "joined"
  | "waiting-approval"
  | "accepted"
  | "rejected"
  /** The group or the request is not the one that the operation was made for. */
  | "superseded"
  | "handled-by-other"
  | "unknown";

/** The users to look up for a reading. */
export function groupOperationTargetIds(request: GroupOperationRequest): string[] {
  if (request.kind === "join") return [];
  return request.kind === "respond-application"
    ? [request.input.application.applicantUserId]
    : groupMutationTargetIds(request);
}

/** Whether the operation may be sent now. */
export function groupOperationAllowed(
  request: GroupOperationRequest,
  { details, members, application }: GroupOperationReading,
): boolean {
  if (details.id !== request.input.groupId) return false;
  if (request.kind === "join") {
    return (
      isSameGeneration(details, request.input.groupCreatedAtMs) &&
      details.membership === "not-joined" &&
      details.joinRule !== undefined &&
      (details.status === "active" || details.status === "muted")
    );
  }
  if (request.kind !== "respond-application") {
    return groupManagementAllowed(request, details, members);
  }
  return (
    canManageGroup(details) &&
    application?.groupId === details.id &&
    sameGroupApplication(application, request.input.application) &&
    application.status === "pending"
  );
}

/** Whether the operation took effect. A refused join request did: its outcome is the refusal. */
export function groupOperationMatches(
  request: GroupOperationRequest,
  reading: GroupOperationReading,
  timing: GroupMutationTiming,
): GroupOperationMatch {
  if (request.kind !== "join" && request.kind !== "respond-application") {
    return groupMutationMatches(request, reading.details, reading.members, timing);
  }
  if (reading.details.id !== request.input.groupId) return missed("unknown");
  return request.kind === "join"
    ? matchJoin(request.input, reading)
    : matchAnswer(request.input, reading);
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

function matchJoin(
  input: RequestJoinGroupInput,
  { details, application, instanceId, actorUserId }: GroupOperationReading,
): GroupOperationMatch {
  if (!isSameGeneration(details, input.groupCreatedAtMs)) return missed("superseded");
  if (details.membership === "joined") return took("joined");
  if (!application) return missed("unknown");
  const binding = application.joinBinding;
  const isOwn =
    binding?.clientOperationId === input.clientOperationId &&
    binding.instanceId === instanceId &&
    application.applicant.userId === actorUserId;
  if (!isOwn) return missed("superseded");
  return took(application.status === "pending" ? "waiting-approval" : application.status);
}

function matchAnswer(
  input: RespondGroupApplicationInput,
  { application, actorUserId }: GroupOperationReading,
): GroupOperationMatch {
  if (!application) return missed("unknown");
  if (!sameGroupApplication(application, input.application)) return missed("superseded");
  if (application.status === "pending") return missed("unknown");
  const { response } = application;
  const isOwn =
    response?.clientOperationId === input.clientOperationId &&
    response.decision === input.decision &&
    response.actorUserId === actorUserId;
  return isOwn ? took(application.status) : missed("handled-by-other");
}

function took(admissionOutcome: GroupAdmissionOutcome): GroupOperationMatch {
  return { matches: true, admissionOutcome };
}

function missed(admissionOutcome: GroupAdmissionOutcome): GroupOperationMatch {
  return { matches: false, admissionOutcome };
}
