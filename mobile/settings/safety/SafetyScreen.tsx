import { useEffect, useEffectEvent, useRef, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import type { PublicSafetyPolicy, SafetyReport } from "../../../core/api/safetyRecords";
import { renderLocalizedText } from "../../../core/i18n/localizedText";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { Row } from "../../ui/Row";
import { Section } from "../../ui/Section";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { REPORT_REASON_LABELS, REPORT_STATUS_LABELS } from "./reportLabels";
import { PolicyText } from "./SafetyConsentText";

/** The rules of the server, and what became of the person's own reports. */
export function SafetyScreen() {
  const { api, snapshot, active, push, back } = useProduct();
  const { choose, textAlign } = useLocale();
  const theme = useTheme();
  const rules = useAction();
  const history = useAction();
  const [policy, setPolicy] = useState<PublicSafetyPolicy>();
  const [reports, setReports] = useState<readonly SafetyReport[]>();
  const [cursor, setCursor] = useState<string>();
  /** Of the last page that was asked for: a retry asks for it again. */
  const asked = useRef<string>(undefined);

  const readRules = () => rules.runRead((signal) => api.safety.policy(signal), setPolicy);
  const readReports = (from?: string) =>
    history.runRead(
      (signal) => {
        asked.current = from;
        return api.safety.reports(from, signal);
      },
      ({ items, nextCursor }) => {
        setReports((known = []) => (from === undefined ? items : [...known, ...items]));
        setCursor(nextCursor);
      },
    );
  const readAll = () => Promise.all([readRules(), readReports()]);

  const { generation } = snapshot;
  const readWhenDue = useEffectEvent(readAll);
  // Again for every sign-in and whenever the page comes to the front.
  useEffect(() => {
    if (active) void readWhenDue();
  }, [active, api, generation]);

  const text = { color: theme.text, textAlign };
  const isRead = reports && !history.busy && !history.readError;
  return (
    <View style={s.screen}>
      <Header title={choose("规则与隐私", "Terms and privacy")} literalTitle back={back} />
      <ScrollView
        contentContainerStyle={s.listContent}
        refreshControl={
          <PullToRefresh onRefresh={readAll} disabled={!active || rules.busy || history.busy} />
        }
      >
        <Feedback {...rules} onRetry={() => void readRules()} />
        {policy ? (
          <View style={styles.block}>
            <PolicyText value={policy} />
          </View>
        ) : null}
        <Section>
          <Row
            title={choose("屏蔽的账号", "Blocked accounts")}
            literalTitle
            onPress={() => push({ kind: "blocked" })}
          />
          <Row
            title={choose("删除账号", "Delete account")}
            literalTitle
            danger
            onPress={() => push({ kind: "delete-account" })}
          />
        </Section>
        <Text role="heading" aria-level={2} style={[styles.title, text]}>
          {choose("我的举报", "My reports")}
        </Text>
        {isRead && reports.length === 0 ? (
          <Text style={[styles.block, styles.text, { color: theme.secondary, textAlign }]}>
            {choose(
              "暂无举报。可从消息菜单、用户或群组资料发起。",
              "No reports. Report from a message menu, user profile or group profile.",
            )}
          </Text>
        ) : null}
        {reports?.map((report) => (
          <Report key={report.id} report={report} />
        ))}
        <Feedback {...history} onRetry={() => void readReports(asked.current)} />
        {cursor !== undefined && !history.readError ? (
          <Action
            title={choose("加载更多", "Load more")}
            secondary
            disabled={history.busy}
            onPress={() => void readReports(cursor)}
          />
        ) : null}
      </ScrollView>
    </View>
  );
}

function Report({ report }: { readonly report: SafetyReport }) {
  const { choose, language, textAlign } = useLocale();
  const theme = useTheme();
  const date = new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" });
  const heading = [REPORT_STATUS_LABELS[report.status], REPORT_REASON_LABELS[report.reason]]
    .map((label) => renderLocalizedText(label, language))
    .join(" · ");
  const small = [styles.small, { color: theme.secondary, textAlign }];
  return (
    <View style={styles.block}>
      <Text style={[styles.heading, { color: theme.text, textAlign }]}>{heading}</Text>
      <Text style={small}>{date.format(report.createdAt)}</Text>
      <Text selectable style={[styles.text, { color: theme.text, textAlign }]}>
        {report.response || choose("等待管理员审核。", "Awaiting administrator review.")}
      </Text>
      <Text selectable style={small}>
        {choose("编号：", "Reference: ") + report.id}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { marginTop: 14, marginHorizontal: 26, gap: 4 },
  title: { marginTop: 26, marginHorizontal: 26, fontSize: 18, lineHeight: 26, fontWeight: "600" },
  heading: { fontSize: 16, lineHeight: 22, fontWeight: "600" },
  text: { fontSize: 15, lineHeight: 22 },
  small: { fontSize: 13, lineHeight: 19 },
});
