import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { groupOperationNotice } from "./groupOperationNotice";
import type { NativeGroupWorkflowHandle } from "./useNativeGroupWorkflow";

export interface GroupOperationFeedbackProps {
  readonly workflow: NativeGroupWorkflowHandle;
  /** False hides what is confirmed. */
  readonly visible?: boolean;
}

/** The receipt of a group's latest operation, with a button to ask again how it ended. */
export function GroupOperationFeedback({ workflow, visible = true }: GroupOperationFeedbackProps) {
  const { active, ready } = useProduct();
  const { choose } = useLocale();
  const { draft, operation, operationError, operationRefused, busy, check, touch } = workflow;
  if (!operation || (!visible && operation.state === "confirmed")) return null;
  if (operationRefused) {
    // There is nothing to check. Once told, it is over.
    const forget = () => {
      draft.operation = undefined;
      touch();
    };
    return <Feedback error={operationError} setError={forget} />;
  }

  const { request, targetName, state } = operation;
  const notice = choose(...groupOperationNotice(operation));
  const staysOnPage = request.kind === "transfer-owner" || request.kind === "join";
  return (
    <>
      {request.kind === "transfer-owner" ? (
        <Row
          literalTitle
          title={targetName ?? request.input.userId}
          subtitle={choose("接任成员", "Successor")}
        />
      ) : null}
      <Feedback
        busy={busy}
        {...(operationError && { error: operationError })}
        {...(staysOnPage ? { inlineNotice: notice } : { notice })}
      />
      {state === "confirmed" || (state === "pending" && busy) ? null : (
        <Action
          secondary
          title={choose("核对操作结果", "Check Result")}
          disabled={!ready || !active || busy}
          onPress={() => void check()}
        />
      )}
    </>
  );
}
