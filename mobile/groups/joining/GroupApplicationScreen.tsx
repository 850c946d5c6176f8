import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { showGroupAdmissionReceipt } from "../../../core/social/workflows/groupReceiptVisibility";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { AdmissionAvailability, WorkflowReadState } from "./AdmissionNotices";
import { AdmissionOperationState } from "./AdmissionOperationState";
import { ApplicationSummary } from "./ApplicationSummary";
import { isAnswerable, validMessage } from "./admissionTexts";
import { MessageField } from "./MessageField";
import { type ApplicationReview, useApplicationReview } from "./useApplicationReview";
import { useOpenGroupChat } from "./useOpenGroupChat";

export interface GroupApplicationScreenProps {
  readonly groupId: string;
  readonly applicantUserId: string;
}

/** One request to join: for the managers of the group to answer, for the applicant to follow. */
export function GroupApplicationScreen({ groupId, applicantUserId }: GroupApplicationScreenProps) {
  const { active, ready, back } = useProduct();
  const { choose } = useLocale();
  const review = useApplicationReview(groupId, applicantUserId);
  const { workflow, application, action, held, shown, response, isOwn } = review;
  return (
    <View style={s.screen}>
      <Header title={choose("入群申请详情", "Join Request")} literalTitle back={back} />
      <ScrollView
        contentContainerStyle={s.listContent}
        keyboardShouldPersistTaps="handled"
        refreshControl={
          <PullToRefresh onRefresh={review.refresh} disabled={!active || !ready || review.busy} />
        }
      >
        <AdmissionAvailability />
        <WorkflowReadState workflow={workflow} />
        <Feedback
          error={action.error}
          notice={action.notice}
          readError={application.error}
          busy={review.busy || application.loading}
          onRetry={() => void application.refresh()}
        />
        {shown ? <ApplicationSummary application={shown} /> : null}
        {review.isReplaced ? (
          <Feedback
            readError={choose(
              "申请已更新或不再可见。当前页保留原申请，不能改为审核另一条申请。请返回列表重新选择。",
              "The request was replaced or is no longer visible. This page retains the original request. Return to the list to select the current one.",
            )}
          />
        ) : null}
        {!shown && application.value === null ? (
          <Empty
            icon="user-plus"
            title={choose("申请已不存在或不再可见", "Request Unavailable")}
            detail={choose("请返回申请列表重新查看。", "Return to the request list.")}
          />
        ) : null}
        {ready && !isOwn && !review.canReview && !workflow.loading ? (
          <Feedback
            inlineNotice={choose(
              "当前群状态或身份不再允许审核。",
              "The current group state or your role no longer allows reviews.",
            )}
          />
        ) : null}
        {isOwn ? <OwnMembership review={review} /> : <ApplicantMembership review={review} />}
        {held && shown && isAnswerable(shown) && !isOwn ? <AnswerForm review={review} /> : null}
        <AdmissionOperationState
          workflow={workflow}
          operationId={response?.operationId}
          receipt={showGroupAdmissionReceipt(workflow.operation, {
            groupId,
            operationId: response?.operationId,
            page: "application",
            application: held,
          })}
          onContinue={review.release}
        />
      </ScrollView>
    </View>
  );
}

interface ReviewPartProps {
  readonly review: ApplicationReview;
}

function OwnMembership({ review }: ReviewPartProps) {
  const { active, ready, push } = useProduct();
  const { choose } = useLocale();
  const { groupId, workflow, isReadable, busy, action, capture, newest } = review;
  const { details, admission, touch } = workflow;
  const isMember = details?.membership === "joined";

  const openGroupChat = useOpenGroupChat(groupId, action, capture, newest);
  const viewGroup = () => {
    admission.search = groupId;
    admission.targetId = groupId;
    touch();
    push({ kind: "group-match", groupId });
  };
  const state = isMember ? choose("已在群内", "Member") : choose("当前不在群内", "Not a Member");
  return (
    <Section title={choose("当前成员关系", "Current Membership")} literalTitle>
      <Row title={isReadable ? state : choose("待核对", "Unverified")} literalTitle />
      {isReadable && isMember ? (
        <Row
          title={choose("打开群聊", "Open Group Chat")}
          literalTitle
          disabled={busy}
          onPress={openGroupChat}
        />
      ) : (
        <Row
          title={choose("查看群聊并申请加入", "View Group and Request to Join")}
          literalTitle
          disabled={!active || !ready || busy}
          onPress={viewGroup}
        />
      )}
    </Section>
  );
}

function ApplicantMembership({ review }: ReviewPartProps) {
  const { choose } = useLocale();
  const { membership, canReview, workflow, busy } = review;
  if (!canReview && !workflow.loading) return null;
  const { value, loading, error, refresh } = membership;
  const states: Readonly<Record<string, string>> = {
    member: choose("已在群内", "Member"),
    "not-member": choose("当前不在群内", "Not a Member"),
  };
  const state = error ? undefined : states[value ?? ""];
  return (
    <>
      <Section title={choose("申请者当前成员关系", "Applicant’s Current Membership")} literalTitle>
        <Row title={state ?? choose("待核对", "Unverified")} literalTitle />
      </Section>
      {error ? (
        <>
          <Feedback readError={error} />
          <Action
            title={choose("核对成员关系", "Check Membership")}
            secondary
            disabled={loading || busy}
            onPress={() => void refresh()}
          />
        </>
      ) : null}
    </>
  );
}

function AnswerForm({ review }: ReviewPartProps) {
  const { choose } = useLocale();
  const { response, isOpen, editable, editMessage, prepare, busy } = review;
  const [decision, setDecision] = useState<"accept" | "reject">();
  const message = response?.message ?? "";
  const canSend = editable && validMessage(message);
  const decide = (wanted: "accept" | "reject") => {
    setDecision(wanted);
    prepare(wanted);
  };
  return (
    <>
      <MessageField
        label={choose("审核说明（可选）", "Review Message (Optional)")}
        value={message}
        onChange={editMessage}
        editable={isOpen}
      />
      <View style={styles.answers}>
        <Action
          title={choose("接受申请", "Accept Request")}
          disabled={!canSend}
          working={busy && decision === "accept"}
          onPress={() => decide("accept")}
        />
        <Action
          title={choose("拒绝申请", "Reject Request")}
          secondary
          danger
          disabled={!canSend}
          working={busy && decision === "reject"}
          onPress={() => decide("reject")}
        />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  answers: { marginTop: 16, marginHorizontal: 20, gap: 8 },
});
