import { canManageGroup } from "../../core/social/groupPermissions";
import { useLocale } from "../i18n/LocaleContext";
import { Action } from "../ui/Action";
import { Empty } from "../ui/Empty";
import { Feedback } from "../ui/feedback/feedback";
import { useProduct } from "../ui/page/productContext";
import { PHASE_LABELS } from "../ui/page/texts";
import type { GroupPreparation } from "./useGroupPreparation";
import { GroupOperationFeedback } from "./workflow/GroupOperationFeedback";
import type { NativeGroupWorkflowHandle } from "./workflow/useNativeGroupWorkflow";

export interface WorkflowFeedbackProps {
  readonly workflow: NativeGroupWorkflowHandle;
  readonly preparation: GroupPreparation;
  /** Shows the receipt of the group's latest operation also when it is confirmed. */
  readonly receiptVisible: boolean;
  /** A member's page is for everybody, not only for managers. */
  readonly memberPage?: boolean;
  readonly omitReceipt?: boolean;
}

/** What a page that changes a group has to report, at its top. */
export function WorkflowFeedback({
  workflow,
  preparation,
  receiptVisible,
  memberPage = false,
  omitReceipt = false,
}: WorkflowFeedbackProps) {
  const { choose } = useLocale();
  const { active, ready, snapshot } = useProduct();
  const { details, loading, readError, operation, refresh } = workflow;
  // Who has just handed over the group knows why.
  const isHandedOver = receiptVisible && operation?.request.kind === "transfer-owner";
  const isRefused =
    !memberPage && !loading && details !== undefined && !canManageGroup(details) && !isHandedOver;
  return (
    <>
      <Feedback
        busy={loading || preparation.busy}
        error={preparation.error}
        readError={readError}
        notice={preparation.notice}
      />
      {readError ? (
        <Action
          title={choose("重新加载群资料", "Reload Group Info")}
          secondary
          disabled={!ready || !active || loading || preparation.busy}
          onPress={() => void refresh()}
        />
      ) : null}
      <Feedback
        inlineNotice={
          isRefused
            ? choose(
                "当前群状态或身份不允许管理，未提交的编辑会保留。",
                "Your current role or the group status does not allow management. Your draft is kept.",
              )
            : undefined
        }
      />
      {!loading && !readError && !details ? (
        <Empty
          icon="group"
          title={
            ready
              ? choose("群资料暂不可用", "Group Info Unavailable")
              : PHASE_LABELS[snapshot.phase]
          }
        />
      ) : null}
      {omitReceipt ? null : <GroupOperationFeedback workflow={workflow} visible={receiptVisible} />}
    </>
  );
}
