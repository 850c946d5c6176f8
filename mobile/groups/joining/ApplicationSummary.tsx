import { useState } from "react";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { AdmissionNote } from "./AdmissionNotices";
import { APPLICATION_LABELS, isAnswerable } from "./admissionTexts";

/** All that is known of one request to join. */
export function ApplicationSummary({ application }: { readonly application: GroupApplication }) {
  const { choose, language } = useLocale();
  const [showsIds, setShowsIds] = useState(false);
  const { applicant, groupId, groupName, message, handledMessage } = application;
  const date = new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" });
  const fact = (title: string, subtitle: string) => (
    <Row title={title} literalTitle subtitle={subtitle} literalSubtitle />
  );
  return (
    <>
      <Section title={choose("申请详情", "Request Details")} literalTitle>
        <Row
          title={applicant.displayName}
          literalTitle
          leading={<Avatar name={applicant.displayName} identity={applicant.userId} size={44} />}
        />
        {fact(choose("申请加入", "Requested Group"), groupName)}
        {fact(
          choose("申请状态", "Request Status"),
          renderLocalizedText(APPLICATION_LABELS[application.status], language),
        )}
        {fact(choose("申请时间", "Requested At"), date.format(application.requestedAtMs))}
        {fact(
          choose("申请说明", "Request Message"),
          message || choose("未填写申请说明", "No message"),
        )}
        {handledMessage === undefined
          ? null
          : fact(
              choose("审核说明", "Review Message"),
              handledMessage || choose("未填写审核说明", "No review message"),
            )}
        <Row
          title={
            showsIds
              ? choose("收起账号与群号", "Hide Account and Group IDs")
              : choose("查看账号与群号", "View Account and Group IDs")
          }
          literalTitle
          chevron={false}
          onPress={() => setShowsIds(!showsIds)}
        />
        {showsIds ? fact(choose("账号标识", "Account ID"), applicant.userId) : null}
        {showsIds ? fact(choose("群号", "Group ID"), groupId) : null}
      </Section>
      {isAnswerable(application) ? null : (
        <AdmissionNote
          text={
            application.messageTruncated
              ? choose(
                  "这条旧申请的说明不完整，仅可查看。请让申请者重新提交后再审核。",
                  "This legacy request has an incomplete message and is read-only. Ask the applicant to submit a new request.",
                )
              : choose(
                  "这条旧申请无法核对申请身份，仅可查看。申请者重新提交后才能审核。",
                  "This legacy request cannot be safely identified and is read-only. A new request is needed for review.",
                )
          }
        />
      )}
      <AdmissionNote
        text={choose(
          "申请结果只说明这一条申请；当前是否仍在群内须以最新成员资料为准。",
          "The result applies to this request. Current membership is checked separately.",
        )}
      />
    </>
  );
}
