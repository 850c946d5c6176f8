import { useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { SessionController } from "../../core/session/SessionController";
import type { ConnectionTiming } from "../../core/session/state/connectionTiming";
import { useLocale } from "../i18n/LocaleContext";
import { initialSyncDiagnosticText, recoveryDiagnosticText } from "../shell/device/clock";
import { IconBadge } from "../ui/icons/IconBadge";
import { NavigationGlyph } from "../ui/icons/NavigationGlyph";
import { Row } from "../ui/Row";
import { Section } from "../ui/Section";
import { useTextsAlone } from "../ui/theme/narrowWindow";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { UnbrokenText } from "../ui/theme/UnbrokenText";

interface Timings {
  /** Of the first synchronisation after the sign-in. */
  readonly timing: ConnectionTiming | undefined;
  /** Of the latest recovery of the connection. */
  readonly recoveryTiming: ConnectionTiming | undefined;
}

export interface ConnectionDiagnosticsProps extends Timings {
  readonly session: SessionController;
  readonly generation: number;
}

/** How long this device waited for its connection. Folds up again with every new sign-in. */
export function ConnectionDiagnostics({
  session,
  generation,
  ...timings
}: ConnectionDiagnosticsProps) {
  const [login, setLogin] = useState({ session, generation, revision: 1 });
  if (login.session !== session || login.generation !== generation) {
    setLogin({ session, generation, revision: login.revision + 1 });
  }
  return <ConnectionDiagnosticsContent key={login.revision} {...timings} />;
}

export function ConnectionDiagnosticsContent(timings: Timings) {
  const [expanded, setExpanded] = useState(false);
  return (
    <ConnectionDiagnosticsPanel
      {...timings}
      expanded={expanded}
      onToggle={() => setExpanded(!expanded)}
    />
  );
}

export interface ConnectionDiagnosticsPanelProps extends Timings {
  readonly expanded: boolean;
  readonly onToggle: () => void;
}

export function ConnectionDiagnosticsPanel({
  timing,
  recoveryTiming,
  expanded,
  onToggle,
}: ConnectionDiagnosticsPanelProps) {
  const { t, language, textAlign } = useLocale();
  const theme = useTheme();
  const first = initialSyncDiagnosticText(timing, language);
  const recovery = recoveryDiagnosticText(recoveryTiming, language);
  return (
    <Section
      footer={
        expanded
          ? "仅显示当前连接的本地计时，不上传或保存。首次客户端同步阶段不代表全部消息已补齐或投递完成。"
          : undefined
      }
    >
      <ToggleRow expanded={expanded} onToggle={onToggle} />
      {expanded ? (
        <>
          <Row title="首次客户端同步阶段" subtitle={first.value} literalSubtitle />
          {first.detail ? <Row title="计时说明" subtitle={first.detail} literalSubtitle /> : null}
          <Row title="连接／同步恢复至可用" subtitle={recovery.value} literalSubtitle />
          {recovery.detail ? (
            <Row title="恢复计时说明" subtitle={recovery.detail} literalSubtitle />
          ) : null}
          <Text style={[styles.explanation, { color: theme.secondary, textAlign }]}>
            {t(
              "仅测量本次登录已可用后，本机观察到连接或同步中断至再次可用的间隔。重复中断不重置起点；仅保留最新结果，不保存、不上传。它不代表历史消息已补齐或消息已投递。",
            )}
          </Text>
        </>
      ) : null}
    </Section>
  );
}

function ToggleRow({
  expanded,
  onToggle,
}: Pick<ConnectionDiagnosticsPanelProps, "expanded" | "onToggle">) {
  const { t, rtl, rowDirection, textAlign } = useLocale();
  const theme = useTheme();
  const textsAlone = useTextsAlone();
  return (
    <Pressable
      role="button"
      aria-label={t(expanded ? "收起本地连接诊断" : "展开本地连接诊断")}
      aria-expanded={expanded}
      onPress={onToggle}
      style={({ pressed }) => [styles.toggle, { flexDirection: rowDirection }, pressed && s.dim]}
    >
      {textsAlone ? null : <IconBadge name="info" glass />}
      <View style={styles.texts}>
        <UnbrokenText style={[styles.title, { color: theme.text, textAlign }]}>
          {t("本地连接诊断")}
        </UnbrokenText>
        <UnbrokenText style={[styles.subtitle, { color: theme.secondary, textAlign }]}>
          {t("仅此设备的当前连接")}
        </UnbrokenText>
      </View>
      {textsAlone ? null : (
        <View style={expanded && { transform: [{ rotate: rtl ? "-90deg" : "90deg" }] }}>
          <NavigationGlyph
            name={rtl ? "chevron-left" : "chevron-right"}
            size={17}
            color={theme.secondary}
          />
        </View>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  toggle: { alignItems: "center", gap: 14, paddingHorizontal: 14, paddingVertical: 10 },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: "500" },
  subtitle: { fontSize: 14, lineHeight: 20 },
  explanation: { paddingHorizontal: 16, paddingVertical: 12, fontSize: 13, lineHeight: 19 },
});
