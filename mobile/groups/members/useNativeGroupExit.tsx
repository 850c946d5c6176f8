import { useLayoutEffect, useState } from "react";
import type { GroupDetails } from "../../../core/social/groupRecords";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { usePrompt } from "../../ui/feedback/prompt";
import { useProduct } from "../../ui/page/productContext";
import { errorText } from "../../ui/page/texts";
import { useLatest } from "../../ui/page/useLatest";
import { useStore } from "../../ui/page/useStore";
import { Section } from "../../ui/Section";
import { GroupExitFlow, type GroupExitQuestion } from "./GroupExitFlow";
import { groupExitOffer } from "./groupExitOffer";
import { EXIT_FAILURES, EXIT_LABELS, EXIT_QUESTIONS, groupExitNotice } from "./groupExitTexts";

export interface GroupExitOptions {
  readonly groupId: string;
  readonly details: GroupDetails | undefined;
  /** The details have just been read. */
  readonly detailsCurrent: boolean;
  /** The page has reasons of its own to refuse. */
  readonly disabled: boolean;
}

/** Leaving or dismissing the group of a page: the control for it, and what became of an earlier request. */
export function useNativeGroupExit({
  groupId,
  details,
  detailsCurrent,
  disabled,
}: GroupExitOptions) {
  const { session, snapshot, active, ready, user, returnAfterGroupExit } = useProduct();
  const { choose, t, language } = useLocale();
  const prompt = usePrompt();
  const scopeKey = snapshot.scope?.scopeKey;
  const { generation, groupsRevision } = snapshot;

  const ask = ({ action, name, confirm, cancel }: GroupExitQuestion) => {
    const { title, lines } = EXIT_QUESTIONS[action];
    const buttons = [
      { text: t("取消"), style: "cancel", onPress: cancel },
      { text: choose(...EXIT_LABELS[action]), style: "destructive", onPress: confirm },
    ] as const;
    const text = lines.map((line) => choose(...line, { value0: name })).join("\n");
    return prompt(choose(...title), text, buttons, { onDismiss: cancel });
  };
  const page = useLatest({
    ...{ session, groupId, scopeKey, generation, active, ready, disabled, details, detailsCurrent },
    ...{ selfUserId: user.openImUserId, ask, returnAfterGroupExit },
  });
  const [flow] = useState(() => new GroupExitFlow(() => page.current));
  const { phase, checking, failure, check } = useStore(flow);
  useLayoutEffect(() => {
    flow.observe();
  });
  // Another view of the page begins with nothing.
  useLayoutEffect(() => {
    flow.reset();
    return flow.reset;
  }, [flow, session, scopeKey, generation, groupId, active, ready]);

  const receipt = session.getGroupExitState(groupId);
  const offer = groupExitOffer({
    receipt,
    details,
    detailsCurrent,
    check: check?.revision === groupsRevision ? check.value : undefined,
    failed: failure !== undefined,
  });
  const { control } = offer;
  const noticeTexts = groupExitNotice(receipt, offer);
  const notice = noticeTexts && choose(...noticeTexts);
  const failureMessage =
    failure &&
    [
      choose(...EXIT_FAILURES[failure.kind]),
      ...("cause" in failure ? [errorText(failure.cause, language)] : []),
    ].join(" ");

  const hasStatus = receipt.state !== "idle" || phase !== "idle" || failure !== undefined;
  const mayCheck = ready && active && !checking && (phase === "idle" || phase === "submitting");
  const status = (
    <>
      {/* After a check that found nothing new the notice is told once more. */}
      <Feedback error={failureMessage} notice={checking ? undefined : notice} />
      {receipt.state === "idle" ? null : (
        <Action
          title={choose("核对退出／解散结果", "Check Leave / Dismiss Result")}
          secondary
          disabled={!mayCheck}
          onPress={() => void flow.check()}
        />
      )}
    </>
  );
  const operationId = receipt.state === "idle" ? undefined : receipt.request.clientOperationId;
  return {
    receipt,
    phase,
    checking,
    failure,
    failureMessage,
    notice,
    joined: details?.membership === "joined",
    canTrigger: control !== undefined,
    actionDisabled: disabled || !ready || !active || phase !== "idle" || checking,
    label:
      control === "continue"
        ? choose("核对后继续", "Continue After Checking")
        : choose(...EXIT_LABELS[control ?? "quit"]),
    subtitle:
      control === "continue"
        ? choose(
            "读取当前身份，重新确认",
            "Read the current membership and open a new confirmation",
          )
        : undefined,
    trigger: () => void flow.begin(operationId, digest.randomUuid),
    hasStatus,
    status,
    statusView: hasStatus ? <Section>{status}</Section> : null,
    check: flow.check,
  };
}
