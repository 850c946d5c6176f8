import { View } from "react-native";
import { isOutcomeOpen } from "../../../core/kernel/openOutcome";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { GroupOperationFeedback } from "../workflow/GroupOperationFeedback";
import type { NativeGroupWorkflowHandle } from "../workflow/useNativeGroupWorkflow";

export interface AdmissionOperationStateProps {
  readonly workflow: NativeGroupWorkflowHandle;
  /** The operation that the page's draft was sent with. */
  readonly operationId: string | undefined;
  readonly receipt: boolean;
  /** Releases the draft from it. */
  readonly onContinue: () => Promise<unknown>;
}

/** What became of the page's last operation, and the way to go on editing after it. */
export function AdmissionOperationState({
  workflow,
  operationId,
  receipt,
  onContinue,
}: AdmissionOperationStateProps) {
  const { session, active, ready } = useProduct();
  const { choose } = useLocale();
  const action = useAction(operationId);
  const { operation, busy, blocked, touch } = workflow;
  const isBound = operationId !== undefined;
  const isForeign = isBound && operation?.request.input.clientOperationId !== operationId;
  const isOwnJoin = !isForeign && operation?.request.kind === "join";
  const canContinue =
    isBound &&
    (isForeign || operation?.state === "unconfirmed") &&
    !busy &&
    !action.busy &&
    (!blocked || isOwnJoin);

  const goOn = () => {
    if (!ready || !active || busy || isOutcomeOpen(operation?.state)) return;
    const groupId = operation?.request.input.groupId;
    if (groupId !== undefined && isOutcomeOpen(session.getGroupMutationState(groupId).state))
      return;
    void action.run(async () => {
      await onContinue();
      touch();
    });
  };
  return (
    <View>
      <GroupOperationFeedback workflow={workflow} visible={receipt || blocked} />
      <Feedback {...action} />
      {isForeign ? (
        <Feedback
          inlineNotice={choose(
            "当前回执属于另一项操作，不能作为这份草稿的结果。请先核对当前申请或群资料，再明确选择是否继续编辑。",
            "The current receipt belongs to another operation and does not confirm this draft. Review the current request or group info before choosing to edit again.",
          )}
        />
      ) : null}
      {canContinue ? (
        <>
          <Feedback
            inlineNotice={choose(
              "继续编辑只解除这份草稿与旧操作的关联，不会重发。再次提交将建立新的操作，请先核对上次结果。",
              "Continuing only releases this draft from the old operation; it does not resend it. A later submission will be a new operation. Check the previous result first.",
            )}
          />
          <Action
            title={choose("核对后继续编辑", "Continue Editing After Checking")}
            secondary
            disabled={!ready || !active}
            onPress={goOn}
          />
        </>
      ) : null}
    </View>
  );
}
