import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../theme/ThemeContext";

export interface ReadFeedbackProps {
  readonly message: string | undefined;
  readonly onRetry?: (() => void) | undefined;
  readonly busy?: boolean;
  readonly retryLabel?: string | undefined;
  /** Height of a transparent status bar that the text keeps clear of. */
  readonly topInset?: number;
  readonly centerReadFeedback?: boolean;
}

/** A line under the content: what could not be read, and the way to try again. */
export function ReadFeedback({
  message,
  onRetry,
  busy = false,
  retryLabel,
  topInset = 0,
  centerReadFeedback = false,
}: ReadFeedbackProps) {
  const theme = useTheme();
  const { t, choose, textAlign, rtl } = useLocale();
  if (!message) return null;
  const side = rtl ? "flex-end" : "flex-start";
  return (
    <View
      style={[
        styles.block,
        { paddingTop: topInset + 10, alignItems: centerReadFeedback ? "center" : side },
        topInset > 0 && { backgroundColor: theme.surface },
      ]}
    >
      <Text
        aria-live="polite"
        style={[
          styles.message,
          { color: theme.secondary, textAlign: centerReadFeedback ? "center" : textAlign },
        ]}
      >
        {t(message)}
      </Text>
      {onRetry ? (
        <Pressable
          role="button"
          disabled={busy}
          onPress={onRetry}
          style={[styles.retry, busy && styles.busy]}
        >
          <Text style={[styles.retryLabel, { color: theme.accentText }]}>
            {retryLabel === undefined ? choose("重新加载", "Reload") : t(retryLabel)}
          </Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  block: { paddingHorizontal: 20 },
  message: { fontSize: 13, lineHeight: 19 },
  retry: { minHeight: 44, justifyContent: "center" },
  busy: { opacity: 0.5 },
  retryLabel: { fontSize: 14, lineHeight: 20, fontWeight: "600" },
});
