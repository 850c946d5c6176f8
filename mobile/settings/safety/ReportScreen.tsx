import { useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import {
  type CreateSafetyReport,
  type ReportReason,
  ReportReasonSchema,
  type SafetyReport,
  type SafetyTarget,
} from "../../../core/api/safetyRecords";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import { againWhenBack } from "../../../core/session/comingBack";
import { digest } from "../../../platform/digest";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Field } from "../../ui/Field";
import { Feedback } from "../../ui/feedback/feedback";
import { LineHeader } from "../../ui/LineHeader";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { REPORT_REASON_LABELS } from "./reportLabels";

const MAX_DETAILS = 2000;

/** Reports a person, a group or a message to the administrator. One page sends one report, however often it is tried. */
export function ReportScreen({ target }: { readonly target: SafetyTarget }) {
  const { api, session, ready, push } = useProduct();
  const { choose } = useLocale();
  const action = useAction();
  const [reason, setReason] = useState<ReportReason>("harassment");
  const [details, setDetails] = useState("");
  const [requestId] = useState(digest.randomUuid);
  const [sent, setSent] = useState<CreateSafetyReport>();
  const [received, setReceived] = useState<SafetyReport>();

  const submit = () => {
    const report = sent ?? { requestId, target, reason, details };
    setSent(report);
    void action.run(
      () => againWhenBack(session, undefined, () => api.safety.report(report)),
      setReceived,
    );
  };
  const block = (userId: string) =>
    void action.run(
      () => session.addBlockedUser(userId),
      () =>
        action.setNotice(
          choose(
            "已屏蔽此账号的单聊消息；同群内容仍可能可见。",
            "Direct messages from this account are blocked. Shared group content may remain visible.",
          ),
        ),
    );
  return (
    <View style={s.screen}>
      <LineHeader title={choose("举报", "Report")} literalTitle />
      <ScrollView contentContainerStyle={s.listContent} keyboardShouldPersistTaps="handled">
        {received ? (
          <Receipt report={received} showHistory={() => push({ kind: "safety" })} />
        ) : (
          <>
            <Explanation />
            <Section>
              {ReportReasonSchema.options.map((choice) => (
                <ReasonRow
                  key={choice}
                  reason={choice}
                  selected={choice === reason}
                  disabled={action.busy || sent !== undefined}
                  onPress={() => setReason(choice)}
                />
              ))}
            </Section>
            <View style={styles.form}>
              <Field
                label={choose("补充说明（可选）", "Additional details (optional)")}
                value={details}
                onChangeText={setDetails}
                multiline
                maxLength={MAX_DETAILS}
                editable={!action.busy && !sent}
                style={styles.details}
              />
              <Action
                title={
                  sent
                    ? choose("核对并重试同一举报", "Retry this report")
                    : choose("提交举报", "Submit report")
                }
                disabled={action.busy}
                working={action.busy}
                onPress={submit}
              />
            </View>
          </>
        )}
        <Feedback {...action} />
        {target.kind === "user" ? (
          <Action
            title={choose("屏蔽此账号", "Block this account")}
            secondary
            disabled={action.busy || !ready}
            onPress={() => block(target.userId)}
          />
        ) : null}
      </ScrollView>
    </View>
  );
}

function Explanation() {
  const { choose, textAlign } = useLocale();
  const theme = useTheme();
  return (
    <Text style={[styles.text, { color: theme.secondary, textAlign }]}>
      {choose(
        "举报交给当前服务器管理员。消息举报包含选中消息的内容摘要和标识，不会上传整个聊天；请勿填写密码等无关信息。举报不会自动屏蔽对方。",
        "Reports go to this server’s administrator. Message reports include the selected message excerpt and identifiers, not the whole chat. Do not include passwords. Reporting does not automatically block the account.",
      )}
    </Text>
  );
}

interface ReasonRowProps {
  readonly reason: ReportReason;
  readonly selected: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function ReasonRow({ reason, ...row }: ReasonRowProps) {
  const { language } = useLocale();
  return (
    <Row
      title={renderLocalizedText(REPORT_REASON_LABELS[reason], language)}
      literalTitle
      {...row}
    />
  );
}

interface ReceiptProps {
  readonly report: SafetyReport;
  readonly showHistory: () => void;
}

function Receipt({ report, showHistory }: ReceiptProps) {
  const { choose, textAlign } = useLocale();
  const theme = useTheme();
  const text = { color: theme.text, textAlign };
  return (
    <>
      <Text role="heading" aria-level={2} style={[styles.title, text]}>
        {choose("举报已受理", "Report received")}
      </Text>
      <Text style={[styles.text, text]}>
        {choose(
          "可在举报记录中查看管理员的处理结果。",
          "View the administrator’s response in your report history.",
        )}
      </Text>
      <Text selectable style={[styles.text, { color: theme.secondary, textAlign }]}>
        {choose("编号：", "Reference: ") + report.id}
      </Text>
      <Action
        title={choose("查看举报记录", "View report history")}
        secondary
        onPress={showHistory}
      />
    </>
  );
}

const styles = StyleSheet.create({
  title: { marginTop: 20, marginHorizontal: 26, fontSize: 20, lineHeight: 28, fontWeight: "600" },
  text: { marginTop: 14, marginHorizontal: 26, fontSize: 14, lineHeight: 21 },
  form: { marginTop: 20, marginHorizontal: 20, gap: 16 },
  details: { minHeight: 110 },
});
