import { useEffect, useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { Locale } from "../../core/i18n/locale";
import { useLocale } from "../i18n/LocaleContext";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { useTheme } from "../ui/theme/ThemeContext";
import type { BridgeTimer } from "./state/historyBridge";

type Timing = NonNullable<BridgeTimer["snapshot"]>;

/** How long the chat took to catch up, for whoever wants to know why it failed. */
export function HistoryBridgeDiagnostics({ timing }: { readonly timing: Timing | undefined }) {
  const [expanded, setExpanded] = useState(false);
  const theme = useTheme();
  const locale = useLocale();
  const isShown = timing !== undefined;
  useEffect(() => {
    if (!isShown) setExpanded(false);
  }, [isShown]);
  if (!timing) return null;

  const { choose, rowDirection, textAlign } = locale;
  const title = choose("历史衔接诊断", "History gap diagnostics");
  const line = [styles.line, { color: theme.secondary, textAlign }];
  return (
    <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
      <Pressable
        role="button"
        aria-label={title}
        aria-expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        style={[styles.row, { flexDirection: rowDirection }]}
      >
        <NativeIcon name="info" size={18} color={theme.secondary} />
        <Text style={[styles.title, { color: theme.text, textAlign }]}>{title}</Text>
        <View style={expanded && styles.turned}>
          <NativeIcon name="chevron-right" size={16} color={theme.secondary} />
        </View>
      </Pressable>
      {expanded ? (
        <View style={styles.details}>
          <Text aria-live="polite" style={line}>
            {timingText(timing, locale)}
          </Text>
          {timing.status === "completed" ? (
            <Text style={line}>{completionText(timing.completion, locale)}</Text>
          ) : null}
          <Text style={line}>
            {choose(
              "仅测量当前聊天的本机历史衔接阶段，包含等待继续和重试；不代表全部会话、完整客户端同步或消息投递。仅保留在本机内存，不保存或上传。",
              "This times only the current chat’s local history-bridging stage, including waits to continue and retries. It does not measure all conversations, complete client sync, or message delivery. It stays in local memory and is not saved or uploaded.",
            )}
          </Text>
        </View>
      ) : null}
    </View>
  );
}

const REASONS = {
  "no-confirmed-boundary": [
    "没有非空的旧已确认消息边界，无法测量旧历史衔接。",
    "There is no non-empty confirmed old-message boundary to time.",
  ],
  "start-not-observed": [
    "本次从历史中途继续，未观察到完整阶段的起点。",
    "This resumed partway through history; the stage start was not observed.",
  ],
  "clock-unavailable": [
    "此环境未提供可靠的单调时钟。",
    "This environment does not provide a reliable monotonic clock.",
  ],
  "clock-invalid": [
    "本机计时读数异常，未保留耗时。",
    "The local clock returned an invalid reading; no duration was retained.",
  ],
} as const;

function timingText(timing: Timing, { choose, language }: Locale): string {
  if (timing.status === "measuring") {
    return choose(
      "历史衔接进行中，尚无完成耗时。",
      "History bridging is in progress; no completed duration is available.",
    );
  }
  if (timing.status === "not-measurable") {
    const [zh, en] = REASONS[timing.reason];
    return choose(zh, en);
  }
  const { durationMs } = timing;
  const number = new Intl.NumberFormat(language, { maximumFractionDigits: 1 }).format(durationMs);
  const duration =
    durationMs > 0 && durationMs < 0.1
      ? choose("小于 0.1 毫秒", "less than 0.1 ms")
      : `${number} ${choose("毫秒", "ms")}`;
  return choose("历史衔接耗时：{value0}。", "History bridging took {value0}.", {
    value0: duration,
  });
}

const completionText = (completion: string, { choose }: Locale): string =>
  completion === "confirmed-boundary"
    ? choose(
        "已衔接到冻结的旧已确认消息边界。",
        "The frozen confirmed old-message boundary was reached.",
      )
    : choose(
        "已读取到当前历史来源的真实末页。",
        "The actual end of the current history source was reached.",
      );

const styles = StyleSheet.create({
  card: {
    marginHorizontal: 12,
    marginTop: 4,
    borderRadius: 18,
    borderWidth: StyleSheet.hairlineWidth,
  },
  row: { minHeight: 44, alignItems: "center", gap: 8, paddingHorizontal: 16 },
  title: { flex: 1, fontSize: 14, lineHeight: 20 },
  turned: { transform: [{ rotate: "90deg" }] },
  details: { paddingHorizontal: 16, paddingBottom: 12, gap: 6 },
  line: { fontSize: 13, lineHeight: 19 },
});
