import { memo, type RefObject } from "react";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import type { GroupApplication } from "../../../core/social/groupApplicationRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { Row } from "../../ui/Row";
import { APPLICATION_LABELS } from "./admissionTexts";

export interface ApplicationListRowProps {
  readonly item: GroupApplication;
  readonly incoming: boolean;
  readonly divider: boolean;
  readonly authorized: boolean;
  /** Of the time zone at the time of the request: another one draws the date anew. */
  readonly offset: number;
  readonly open: RefObject<(application: GroupApplication) => void>;
}

export const ApplicationListRow = memo(function ApplicationListRow({
  item,
  incoming,
  divider,
  authorized,
  open,
}: ApplicationListRowProps) {
  const { choose, isolate, language } = useLocale();
  const title = incoming ? item.applicant.displayName : item.groupName;
  const date = new Intl.DateTimeFormat(language, { dateStyle: "medium" });
  const state = renderLocalizedText(APPLICATION_LABELS[item.status], language);
  return (
    <Row
      title={title}
      literalTitle
      subtitle={[
        `${state} · ${date.format(item.requestedAtMs)}`,
        item.message ? isolate(item.message) : choose("未填写申请说明", "No message"),
      ].join("\n")}
      literalSubtitle
      leading={
        <Avatar name={title} identity={incoming ? item.applicant.userId : item.groupId} size={44} />
      }
      dividerBefore={divider}
      disabled={!authorized}
      onPress={() => open.current(item)}
    />
  );
});
