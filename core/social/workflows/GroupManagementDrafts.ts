import { CoreError } from "../../kernel/CoreError";
import { isOutcomeOpen } from "../../kernel/openOutcome";
import type { GroupMutationCheck, GroupReceiptState } from "../../session/state/groupReceipts";
import type { Contact } from "../contacts/contacts";
import type { GroupOperationRequest } from "../groupAdmission";
import type { GroupDetails } from "../groupRecords";
import type { GroupAvatarWorkflow } from "./GroupAvatarWorkflow";

export type GroupInvitee = Contact;

/** What the user prepared in one group, kept while its screens come and go. */
export interface GroupManagementDraft {
  invitees: GroupInvitee[];
  reason: string;
  editor?: GroupInfoDraft | undefined;
  /** The current operation of the group, or its last one. */
  operation?: GroupOperationRecord | undefined;
  avatar?: GroupAvatarWorkflow | undefined;
}

/** An edit of name and announcement, with the server's texts that it started from. */
export interface GroupInfoDraft {
  groupCreatedAtMs: number;
  baseName: string;
  baseAnnouncement: string;
  name: string;
  announcement: string;
  submittedOperationId?: string | undefined;
}

/** An operation as the screens follow it. */
export interface GroupOperationRecord {
  readonly request: GroupOperationRequest;
  /** The name of the operation, as shown to the user. */
  readonly label: string;
  readonly targetName?: string | undefined;
  state: GroupReceiptState;
  /** The last failure; empty when there is none. */
  error: string;
  observation?: GroupMutationCheck | undefined;
  /** For an invitation: the names shown for the invited users. */
  readonly inviteeNames?: ReadonlyMap<string, string> | undefined;
  /** For an invitation: the draft as it stood when the operation began. */
  readonly invitationDraft?: GroupInvitationDraft | undefined;
}

export interface GroupInvitationDraft {
  readonly userIds: readonly string[];
  readonly reason: string;
}

/** True while the outcome of an operation is open, and no other may begin in its group. */
export function groupOperationBlocked(record: GroupOperationRecord | undefined): boolean {
  return isOutcomeOpen(record?.state);
}

/** The drafts of the group screens. Whoever changes one tells the owner of the store. */
export class GroupManagementDrafts {
  readonly groups = new Map<string, GroupManagementDraft>();

  get(groupId: string): GroupManagementDraft {
    let draft = this.groups.get(groupId);
    if (!draft) {
      draft = { invitees: [], reason: "" };
      this.groups.set(groupId, draft);
    }
    return draft;
  }

  /** The edit of this generation of the group. It stays when the server's texts change meanwhile. */
  editor(details: GroupDetails): GroupInfoDraft {
    const draft = this.get(details.id);
    if (draft.editor?.groupCreatedAtMs !== details.createdAtMs) {
      draft.editor = newGroupInfoDraft(details);
    }
    return draft.editor;
  }

  /** Starts to follow a new operation. It takes the place of the group's settled one. */
  begin(
    request: GroupOperationRequest,
    label: string,
    targetName?: string | undefined,
  ): GroupOperationRecord {
    const draft = this.get(request.input.groupId);
    if (groupOperationBlocked(draft.operation)) {
      throw new CoreError("INVALID_GROUP", "上一项群操作尚未确认，请先检查结果。");
    }
    const record: GroupOperationRecord = {
      request: copyRequest(request),
      label,
      state: "pending",
      error: "",
      ...(targetName && { targetName }),
      ...(request.kind === "invite" && {
        inviteeNames: inviteeNames(draft.invitees, request.input.userIds),
        invitationDraft: {
          userIds: draft.invitees.map(({ userId }) => userId),
          reason: draft.reason,
        },
      }),
    };
    draft.operation = record;
    return record;
  }

  /** Takes the result of a check; false when it is not of the group's current operation. */
  observe(groupId: string, result: GroupMutationCheck): boolean {
    const record = this.groups.get(groupId)?.operation;
    if (record?.request.input.clientOperationId !== result.clientOperationId) return false;
    record.state = result.state;
    record.observation = result;
    return true;
  }

  discardUnsubmitted(groupId: string): void {
    const draft = this.groups.get(groupId);
    if (!draft || groupOperationBlocked(draft.operation)) return;
    draft.editor = undefined;
    draft.invitees = [];
    draft.reason = "";
  }
}

export function newGroupInfoDraft(details: GroupDetails): GroupInfoDraft {
  const { createdAtMs: groupCreatedAtMs, name, announcement } = details;
  return { groupCreatedAtMs, baseName: name, baseAnnouncement: announcement, name, announcement };
}

/** The screens go on changing their own objects. */
function copyRequest(request: GroupOperationRequest): GroupOperationRequest {
  switch (request.kind) {
    case "invite":
      return {
        kind: request.kind,
        input: { ...request.input, userIds: [...request.input.userIds] },
      };
    case "respond-application":
      return {
        kind: request.kind,
        input: { ...request.input, application: { ...request.input.application } },
      };
    default:
      return { kind: request.kind, input: { ...request.input } } as GroupOperationRequest;
  }
}

function inviteeNames(
  invitees: readonly GroupInvitee[],
  invited: readonly string[],
): ReadonlyMap<string, string> {
  const chosen = invitees.filter(({ userId }) => invited.includes(userId));
  return new Map(chosen.map(({ userId, remark, displayName }) => [userId, remark || displayName]));
}
