import { useEffect, useRef, useState } from "react";
import { bilingual } from "../../../core/i18n/localizedText";
import type {
  GroupApplication,
  RespondGroupApplicationInput,
} from "../../../core/social/groupApplicationRecords";
import { canManageGroup } from "../../../core/social/groupPermissions";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { sameGroupApplicationDraft } from "../../../core/social/workflows/GroupAdmissionDrafts";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { usePrompt } from "../../ui/feedback/prompt";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useLatest } from "../../ui/page/useLatest";
import { runOperation } from "../runOperation";
import {
  nativeGroupApplicationPresentation,
  nativeGroupApplicationSnapshots,
} from "../workflow/NativeGroupApplicationSnapshots";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import type { AdmissionCheck } from "./AdmissionGuard";
import { isAnswerable, validMessage } from "./admissionTexts";
import { readAdmission } from "./readAdmission";
import { useAdmissionGuard } from "./useAdmissionGuard";
import { useAdmissionRead } from "./useAdmissionRead";

type Decision = RespondGroupApplicationInput["decision"];

const CHANGED = bilingual(
  "申请或权限已有变化，原确认不能用于新的申请。请返回列表重新查看。",
  "The request or your permissions changed. This review cannot apply to a replacement request. Return to the list.",
);
const CHANGED_SINCE = bilingual(
  "这条申请已更新、被处理或当前权限已失效。请重新查看。",
  "This request changed, was handled, or your permission expired. Review it again.",
);

/** One request to join, and its answer. The page answers the request that it was opened for, and no newer one. */
export function useApplicationReview(groupId: string, applicantUserId: string) {
  const { session, snapshot, instance, user, active, ready } = useProduct();
  const { choose, t, language } = useLocale();
  const prompt = usePrompt();
  const action = useAction();
  const workflow = useNativeGroupWorkflow(groupId);
  const { details, readError, operation, admission, touch } = workflow;
  const { capture } = useAdmissionGuard(JSON.stringify(["review", groupId, applicantUserId]));
  const known = nativeGroupApplicationSnapshots(admission);
  const draft = admission.get(groupId);

  const isOwn = applicantUserId === user.openImUserId;
  const isReadable = ready && active && details !== undefined && !readError;
  const isManager = details !== undefined && !readError && canManageGroup(details);
  const canReview = isReadable && isManager;

  const { scope, generation } = snapshot;
  const pageKey = JSON.stringify([scope?.scopeKey ?? null, generation, groupId, applicantUserId]);
  const [holding, setHolding] = useState(() => ({
    pageKey,
    request: draft.review?.applicant.userId === applicantUserId ? draft.review : undefined,
  }));
  const held = holding.pageKey === pageKey ? holding.request : undefined;

  const application = useAdmissionRead<GroupApplication | null>(
    JSON.stringify(["application", groupId, applicantUserId]),
    (isOwn || isManager) && ready && active,
    () => session.getGroupApplication({ groupId, applicantUserId }),
    (read) => {
      if (!read) return;
      const isNew = known.remember(read);
      if (!held) {
        setHolding({ pageKey, request: read });
        draft.review = read;
      }
      if (isNew || !held) touch();
    },
  );
  const membership = useAdmissionRead(
    JSON.stringify(["applicant-membership", groupId, applicantUserId]),
    active && ready && isManager && !isOwn,
    async () => {
      const found = await session.lookupGroupMembers({ groupId, userIds: [applicantUserId] });
      return found.find(({ userId }) => userId === applicantUserId)?.state;
    },
  );

  const { value: read } = application;
  const isSame = held !== undefined && !!read && sameGroupApplicationDraft(held, read);
  const isReplaced = held !== undefined && read !== undefined && !isSame;
  const shown = nativeGroupApplicationPresentation(known, held, read ?? undefined);
  const response = held && admission.response(held);
  const operationId = response?.operationId;
  const blocked =
    workflow.blocked ||
    (operationId !== undefined &&
      (operation?.request.input.clientOperationId !== operationId ||
        operation.state !== "confirmed"));
  const busy = action.busy || workflow.busy;
  const isOpen =
    instance.capabilities?.groupAdmissionProtocol === 1 &&
    !isOwn &&
    isManager &&
    isSame &&
    shown?.status === "pending" &&
    isAnswerable(shown) &&
    !busy &&
    !blocked;
  const editable = isOpen && canReview && !application.error;

  const newest = useLatest(workflow);
  const newestApplication = useLatest(application);
  const newestMembership = useLatest(membership);
  const withdraw = useRef<() => void>(undefined);
  // A question that can't be answered any more goes.
  useEffect(() => {
    return () => withdraw.current?.();
  }, [active, ready]);

  /** Both through the readers that the page has at that moment. */
  const readCurrentNativeGroupReview = async () => {
    const [details, request] = await Promise.all([
      newest.current.refresh(),
      newestApplication.current.refresh(),
    ]);
    return details && request !== undefined ? { details, request } : undefined;
  };

  /** Goes on when the page is left, and when the line breaks before anything was sent. */
  const answer = (input: RespondGroupApplicationInput, label: string) =>
    void action.run(async () => {
      if (!held || !response) return;
      const [group, read] = await readAdmission(session, groupId, applicantUserId);
      if (!canAnswerNow(group, held, read)) {
        action.setError(CHANGED_SINCE);
        return;
      }
      response.operationId = input.clientOperationId;
      draft.review = held;
      touch();
      const request = { kind: "respond-application", input } as const;
      const name = held.applicant.displayName;
      const outcome = await runOperation(newest, request, label, name);
      if (outcome === "refused" && response.operationId === input.clientOperationId) {
        // Nothing was sent.
        response.operationId = undefined;
        touch();
      }
      await newestApplication.current.refresh();
      await newestMembership.current.refresh();
    });

  const ask = (
    details: GroupDetails,
    request: GroupApplication,
    decision: Decision,
    check: AdmissionCheck,
  ) => {
    const isAccept = decision === "accept";
    const label = isAccept
      ? choose("接受入群申请", "Accept Join Request")
      : choose("拒绝入群申请", "Reject Join Request");
    const names = { value0: request.applicant.displayName, value1: details.name };
    const text = isAccept
      ? choose(
          "允许“{value0}”加入“{value1}”？确认仅适用于这一条申请。",
          "Allow “{value0}” to join “{value1}”? This decision applies only to this request.",
          names,
        )
      : choose(
          "拒绝“{value0}”加入“{value1}”？确认仅适用于这一条申请。",
          "Reject “{value0}” from “{value1}”? This decision applies only to this request.",
          names,
        );
    const input: RespondGroupApplicationInput = {
      groupId,
      clientOperationId: digest.randomUuid(),
      application: {
        applicantUserId,
        requestId: request.requestId ?? "",
        requestedAtMs: request.requestedAtMs,
      },
      decision,
      ...(response?.message && { message: response.message }),
    };
    withdraw.current = prompt(`${label}${/^(zh|ja)/.test(language) ? "？" : "?"}`, text, [
      { text: t("取消"), style: "cancel", isPreferred: true },
      {
        text: isAccept ? choose("接受", "Accept") : choose("拒绝", "Reject"),
        style: isAccept ? "default" : "destructive",
        onPress: () => check() && answer(input, label),
      },
    ]);
  };

  const prepare = (decision: Decision) => {
    const check = capture();
    if (!editable || !held || !response || !validMessage(response.message) || !check()) return;
    let agreed: { details: GroupDetails; request: GroupApplication } | undefined;
    void action
      .run(async () => {
        const review = await readCurrentNativeGroupReview();
        if (!review) return;
        const { details, request } = review;
        if (canAnswerNow(details, held, request)) agreed = { details, request };
        else action.setError(CHANGED);
      })
      .then(() => {
        if (agreed && check()) ask(agreed.details, agreed.request, decision, check);
      });
  };

  const refresh = async () => {
    const readings = [newest, newestApplication, newestMembership];
    await Promise.all(readings.map(({ current }) => current.refresh()));
  };

  const editMessage = (text: string) => {
    if (!response) return;
    response.message = text;
    response.operationId = undefined;
    touch();
  };
  const release = async () => {
    if (response) response.operationId = undefined;
  };

  return {
    ...{ groupId, workflow, application, membership, action, capture, newest },
    ...{ isOwn, isReadable, canReview, held, shown, isReplaced, response },
    ...{ busy, isOpen, editable, prepare, refresh, editMessage, release },
  };
}

export type ApplicationReview = ReturnType<typeof useApplicationReview>;

/** Whether the held request, and no newer one, may be answered as things were just read. */
function canAnswerNow(
  details: GroupDetails,
  held: GroupApplication,
  read: GroupApplication | null,
): read is GroupApplication {
  return (
    canManageGroup(details) &&
    read !== null &&
    sameGroupApplicationDraft(held, read) &&
    read.status === "pending" &&
    isAnswerable(read)
  );
}
