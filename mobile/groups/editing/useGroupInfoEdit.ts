import { useEffect, useState } from "react";
import { bilingual } from "../../../core/i18n/localizedText";
import { UpdateGroupInfoInputSchema } from "../../../core/social/groupOperationInputs";
import { canManageGroup } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import {
  type GroupInfoDraft,
  newGroupInfoDraft,
} from "../../../core/social/workflows/GroupManagementDrafts";
import {
  groupInfoConflicts,
  groupInfoDirty,
  groupInfoPatch,
  rebaseGroupInfoDraft,
} from "../../../core/social/workflows/groupDraftRules";
import { showGroupMutationReceipt } from "../../../core/social/workflows/groupReceiptVisibility";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";
import {
  type GroupInfoSubmission,
  isOwnGroupInfoChange,
  settleNativeGroupInfo,
} from "../groupInfoSubmission";
import { runOperation } from "../runOperation";
import { useGroupPreparation } from "../useGroupPreparation";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";

/** Kept for as long as the draft, so that a save confirmed while the page was closed can still be settled. */
const submissions = new WeakMap<GroupInfoDraft, GroupInfoSubmission>();

const NOT_ALLOWED = bilingual(
  "当前管理权限尚未确认，请重新加载。",
  "Management permission could not be verified. Reload and try again.",
);
const CHANGED = bilingual(
  "群资料已有更新，请核对后继续。",
  "Group info has changed. Review the new version first.",
);
const NOTHING_TO_SAVE = bilingual("没有需要保存的修改。", "There are no changes to save.");
const INVALID = bilingual(
  "群名称须为 1–128 字，公告最多 16384 字。",
  "Use 1–128 characters for the name and up to 16384 for the announcement.",
);

/** Until somebody edits them, the texts are the server's; what was just saved stays until these show it. */
function shownDraft(kept: GroupInfoDraft | undefined, details: GroupDetails | undefined) {
  if (!details) return kept;
  const isUsed =
    kept?.groupCreatedAtMs === details.createdAtMs &&
    (kept.submittedOperationId !== undefined ||
      groupInfoDirty(kept) ||
      submissions.get(kept)?.settledOver === details);
  return isUsed ? kept : newGroupInfoDraft(details);
}

/** The group's name and announcement as the person edits them. The text outlives the page. */
export function useGroupInfoEdit(groupId: string) {
  const { active, ready } = useProduct();
  const { choose } = useLocale();
  const preparation = useGroupPreparation(groupId);
  const workflow = useNativeGroupWorkflow(groupId);
  const { details, readError, operation, touch } = workflow;
  const newest = useLatest(workflow);
  const draft = shownDraft(workflow.draft.editor, details);

  const operationId = draft?.submittedOperationId;
  // Its receipt stays readable once the draft has settled.
  const [sentId, setSentId] = useState<string>();
  const isOwnOperation =
    operationId !== undefined && operation?.request.input.clientOperationId === operationId;
  const isConfirmed =
    isOwnOperation && operation.state === "confirmed" && operation.request.kind === "update-info";
  const submission = draft && submissions.get(draft);
  useEffect(() => {
    if (!active || !isConfirmed || !submission || !draft || !details) return;
    const isChanged = settleNativeGroupInfo(draft, submission, details);
    // Once it is settled, no later operation of the group has to do with this text.
    if (!groupInfoDirty(draft)) draft.submittedOperationId = undefined;
    if (isChanged || draft.submittedOperationId === undefined) touch();
  }, [active, isConfirmed, draft, submission, details, touch]);

  const isAwaitingReview =
    operationId !== undefined &&
    (!isOwnOperation ||
      operation.state === "unconfirmed" ||
      (operation.state === "confirmed" && groupInfoDirty(draft)));
  const isManager = details !== undefined && !readError && canManageGroup(details);
  const canWrite =
    isManager &&
    active &&
    !workflow.busy &&
    !workflow.blocked &&
    !preparation.busy &&
    !isAwaitingReview;
  const isGateOpen =
    isManager && active && ready && !workflow.busy && !workflow.blocked && !preparation.busy;
  const isEditable = isGateOpen && !isAwaitingReview;
  const isOwnChange =
    submission !== undefined && details !== undefined && isOwnGroupInfoChange(submission, details);
  const hasConflict = !isOwnChange && groupInfoConflicts(draft, details);
  const hasServerChanged =
    draft !== undefined &&
    details !== undefined &&
    !isOwnChange &&
    (draft.baseName !== details.name || draft.baseAnnouncement !== details.announcement);

  const change = (next: Partial<GroupInfoDraft>) => {
    if (!draft) return;
    workflow.draft.editor = Object.assign(draft, next, { submittedOperationId: undefined });
    preparation.setError("");
    touch();
  };
  const keepOwn = () => {
    if (!draft || !details) return;
    rebaseGroupInfoDraft(draft, details);
    preparation.setError("");
    touch();
  };
  const takeServers = () => {
    if (!details) return;
    const { name, announcement } = details;
    change({ baseName: name, baseAnnouncement: announcement, name, announcement });
  };

  const save = () => {
    if (!draft || !isEditable || hasConflict) return;
    void preparation.run(async () => {
      const fresh = await newest.current.refresh();
      if (!fresh || !canManageGroup(fresh)) return preparation.setError(NOT_ALLOWED);
      if (groupInfoConflicts(draft, fresh)) return preparation.setError(CHANGED);
      const patch = groupInfoPatch(draft);
      if (Object.keys(patch).length === 0) return preparation.setNotice(NOTHING_TO_SAVE);
      const clientOperationId = digest.randomUuid();
      const { groupCreatedAtMs } = draft;
      const checked = UpdateGroupInfoInputSchema.safeParse({
        groupId,
        groupCreatedAtMs,
        clientOperationId,
        ...patch,
      });
      if (!checked.success) return preparation.setError(INVALID);
      const input = checked.data;
      submissions.set(draft, {
        operationId: clientOperationId,
        name: input.name ?? fresh.name,
        announcement: input.announcement ?? fresh.announcement,
        submittedName: draft.name,
        submittedAnnouncement: draft.announcement,
      });
      draft.submittedOperationId = clientOperationId;
      setSentId(clientOperationId);
      touch();
      const label = choose("更新群资料", "Update Group Info");
      const outcome = await runOperation(newest, { kind: "update-info", input }, label);
      if (outcome === "refused" && draft.submittedOperationId === clientOperationId) {
        // Nothing was sent.
        draft.submittedOperationId = undefined;
        touch();
      }
    });
  };

  return {
    ...{ workflow, preparation, draft, details },
    ...{ canWrite, isGateOpen, isEditable, isAwaitingReview, hasConflict, hasServerChanged },
    isReceiptVisible: showGroupMutationReceipt(operation, {
      groupId,
      page: "edit",
      operationId: operationId ?? sentId,
    }),
    ...{ change, keepOwn, takeServers, save },
  };
}
