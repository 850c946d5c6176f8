import { useEffect, useRef } from "react";
import { bilingual } from "../../../core/i18n/localizedText";
import { isOutcomeOpen } from "../../../core/kernel/openOutcome";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { usePrompt } from "../../ui/feedback/prompt";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { useLatest } from "../../ui/page/useLatest";
import { runOperation } from "../runOperation";
import { nativeGroupApplicationSnapshots } from "../workflow/NativeGroupApplicationSnapshots";
import { useNativeGroupWorkflow } from "../workflow/useNativeGroupWorkflow";
import type { AdmissionCheck } from "./AdmissionGuard";
import { validMessage } from "./admissionTexts";
import { canJoinNow, expectedGeneration, isClosed, isWaiting } from "./joinRules";
import { readAdmission } from "./readAdmission";
import { useAdmissionGuard } from "./useAdmissionGuard";
import { useAdmissionRead } from "./useAdmissionRead";
import { useOpenGroupChat } from "./useOpenGroupChat";

const CHANGED = bilingual(
  "当前成员或申请状态已变化，请核对最新资料。",
  "Membership or request status changed. Review the latest information.",
);
const CHANGED_SINCE = bilingual(
  "群组或申请已有变化，请重新查看。",
  "The group or request changed. Review it again.",
);

/** Joins one group, or asks to: what the person agreed to is read once more before it is sent. */
export function useJoinGroup(groupId: string) {
  const { session, instance, user, active, ready } = useProduct();
  const { choose, t } = useLocale();
  const prompt = usePrompt();
  const action = useAction(groupId);
  const workflow = useNativeGroupWorkflow(groupId);
  const { capture } = useAdmissionGuard(`join:${groupId}`);
  const { details, operation, admission, touch } = workflow;
  const draft = admission.get(groupId);
  const { joinOperationId, message } = draft;
  const own = useAdmissionRead<GroupApplication | null>(
    JSON.stringify(["application", groupId, user.openImUserId]),
    active && ready,
    () => session.getGroupApplication({ groupId, applicantUserId: user.openImUserId }),
    (application) => {
      if (application && nativeGroupApplicationSnapshots(admission).remember(application)) touch();
    },
  );

  const expected = expectedGeneration(groupId, operation, joinOperationId, admission.invitation);
  const hasChanged =
    details !== undefined && expected !== undefined && details.createdAtMs !== expected;
  const isReadable = active && ready && details !== undefined && !workflow.readError;
  const waits = details !== undefined && isWaiting(details, own.value);
  const isBoundElsewhere =
    joinOperationId !== undefined &&
    (operation?.request.input.clientOperationId !== joinOperationId ||
      operation.state !== "confirmed");
  const blocked = workflow.blocked || isBoundElsewhere;
  const busy = action.busy || workflow.busy;
  const isAvailable = instance.capabilities?.groupAdmissionProtocol === 1;
  const canSubmit =
    isAvailable &&
    isReadable &&
    own.value !== undefined &&
    !own.error &&
    !blocked &&
    !busy &&
    canJoinNow(details, own.value, expected) &&
    validMessage(message);

  const newest = useLatest(workflow);
  const newestOwn = useLatest(own);
  const withdraw = useRef<() => void>(undefined);
  // A question that can't be answered any more goes.
  useEffect(() => {
    return () => withdraw.current?.();
  }, [active, ready]);

  const readBoth = async () => {
    const [group, application] = await Promise.all([
      newest.current.refresh(),
      newestOwn.current.refresh(),
    ]);
    return group && application !== undefined ? { group, application } : undefined;
  };

  /** Goes on when the page is left, and when the line breaks before anything was sent. */
  const submit = (agreed: GroupDetails) =>
    void action.run(async () => {
      const [group, application] = await readAdmission(session, groupId, user.openImUserId);
      const isAsAgreed =
        group.createdAtMs === agreed.createdAtMs &&
        group.joinRule === agreed.joinRule &&
        group.membership === "not-joined" &&
        !isClosed(group) &&
        !isWaiting(group, application);
      if (!isAsAgreed) {
        action.setError(CHANGED_SINCE);
        return;
      }
      const clientOperationId = digest.randomUuid();
      draft.joinOperationId = clientOperationId;
      touch();
      const input = {
        groupId,
        clientOperationId,
        message: draft.message,
        groupCreatedAtMs: group.createdAtMs,
      };
      const label = choose("加入群聊", "Join Group");
      const outcome = await runOperation(newest, { kind: "join", input }, label);
      if (outcome === "refused" && draft.joinOperationId === clientOperationId) {
        // Nothing was sent.
        draft.joinOperationId = undefined;
        touch();
      }
      await newestOwn.current.refresh();
    });

  const ask = (group: GroupDetails, check: AdmissionCheck) => {
    const value0 = group.name;
    const [title, text] =
      group.joinRule === "direct"
        ? [
            choose("加入群聊？", "Join Group?"),
            choose(
              "确认加入「{value0}」？结果以当前成员资料为准。",
              "Join “{value0}”? Current membership will be checked.",
              { value0 },
            ),
          ]
        : [
            choose("提交入群申请？", "Send Join Request?"),
            choose(
              "向「{value0}」提交申请后，需等待群主或管理员审核。",
              "Request to join “{value0}”? You will need approval from its owner or an administrator.",
              { value0 },
            ),
          ];
    withdraw.current = prompt(title, text, [
      { text: t("取消"), style: "cancel", isPreferred: true },
      { text: choose("确认", "Confirm"), onPress: () => check() && submit(group) },
    ]);
  };

  const prepareJoin = () => {
    const check = capture();
    if (!canSubmit || !check()) return;
    let agreed: GroupDetails | undefined;
    void action
      .run(async () => {
        const read = await readBoth();
        if (!read) return;
        if (canJoinNow(read.group, read.application, expected)) agreed = read.group;
        else action.setError(CHANGED);
      })
      .then(() => {
        if (agreed && check()) ask(agreed, check);
      });
  };

  const openGroupChat = useOpenGroupChat(groupId, action, capture, newest);

  const refresh = async () => {
    await Promise.all([newest.current.refresh(), newestOwn.current.refresh()]);
  };

  const editMessage = (text: string) => {
    draft.message = text;
    draft.joinOperationId = undefined;
    touch();
  };

  /** Also releases a request that never reached the session, or whose group has gone on without it. */
  const continueJoin = async () => {
    if (joinOperationId === undefined || (await newest.current.continueJoin(joinOperationId)))
      return;
    const { state } = session.getGroupMutationState(groupId);
    const isKept = session
      .getPendingGroupJoins()
      .some(({ request }) => request.clientOperationId === joinOperationId);
    if (isOutcomeOpen(state) || isKept) return;
    if (draft.joinOperationId === joinOperationId) draft.joinOperationId = undefined;
    touch();
  };

  return {
    ...{ workflow, own, draft, action, details, expected },
    ...{ isReadable, hasChanged, waits, blocked, busy, isAvailable, canSubmit },
    ...{ prepareJoin, openGroupChat, refresh, editMessage, continueJoin },
  };
}

export type JoinGroup = ReturnType<typeof useJoinGroup>;
