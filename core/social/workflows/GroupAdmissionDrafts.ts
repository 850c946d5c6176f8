import { jsonKey } from "../../../lib/jsonKey";
import { mergePagesBy } from "../../kernel/PageIndex";
import type { GroupInvitation } from "../contacts/groupInvitationLink";
import type { GroupApplication } from "../groupApplicationRecords";
import type { GroupDetails, GroupJoinRule } from "../groupRecords";

/** What the user prepared about joining one group, or about the requests to join it. */
export interface GroupAdmissionDraft {
  /** The note of the account's own request. */
  message: string;
  readonly responses: Map<string, GroupApplicationResponseDraft>;
  rule?: GroupJoinRuleDraft | undefined;
  /** The account's request that is still being followed. */
  joinOperationId?: string | undefined;
  /** The request that the manager last opened. */
  review?: GroupApplication | undefined;
}

export interface GroupJoinRuleDraft {
  groupCreatedAtMs: number;
  base: GroupJoinRule | undefined;
  value: GroupJoinRule | undefined;
  submittedOperationId?: string | undefined;
}

export interface GroupApplicationResponseDraft {
  message: string;
  operationId?: string | undefined;
}

/** The drafts of the screens about joining. Whoever changes one tells the owner of the store. */
export class GroupAdmissionDrafts {
  search = "";
  targetId: string | undefined;
  /** The invitation that the user opened. */
  invitation: GroupInvitation | undefined;
  readonly groups = new Map<string, GroupAdmissionDraft>();

  get(groupId: string): GroupAdmissionDraft {
    let draft = this.groups.get(groupId);
    if (!draft) {
      draft = { message: "", responses: new Map() };
      this.groups.set(groupId, draft);
    }
    return draft;
  }

  rule(details: GroupDetails): GroupJoinRuleDraft {
    const draft = this.get(details.id);
    if (draft.rule?.groupCreatedAtMs !== details.createdAtMs) {
      draft.rule = newJoinRuleDraft(details);
    }
    return draft.rule;
  }

  response(application: GroupApplication): GroupApplicationResponseDraft {
    const { responses } = this.get(application.groupId);
    const key = groupApplicationKey(application);
    let response = responses.get(key);
    if (!response) {
      response = { message: "" };
      responses.set(key, response);
    }
    return response;
  }
}

export function newJoinRuleDraft({ createdAtMs, joinRule }: GroupDetails): GroupJoinRuleDraft {
  return { groupCreatedAtMs: createdAtMs, base: joinRule, value: joinRule };
}

/** Names one request: a later one of the same applicant has another key. */
export function groupApplicationKey(application: GroupApplication): string {
  const { groupId, applicant, requestId = null, requestedAtMs } = application;
  return jsonKey(groupId, applicant.userId, requestId, requestedAtMs);
}

export function sameGroupApplicationDraft(
  application: GroupApplication,
  other: GroupApplication | undefined,
): boolean {
  return other !== undefined && groupApplicationKey(application) === groupApplicationKey(other);
}

export const mergeGroupApplications = mergePagesBy(groupApplicationKey);
