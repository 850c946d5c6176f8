import type { ReactNode } from "react";
import { Pressable, StyleSheet, useWindowDimensions, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { LazySuccessBadge } from "../icons/LazySuccessBadge";
import { useTextsAlone } from "../theme/narrowWindow";
import { useTheme } from "../theme/ThemeContext";
import { UnbrokenText } from "../theme/UnbrokenText";
import type { NoticeTone } from "./noticeList";

export interface FeedbackCardProps {
  readonly message?: string | undefined;
  readonly title?: string | undefined;
  readonly tone?: NoticeTone;
  readonly children?: ReactNode;
  readonly onDismiss?: (() => void) | undefined;
  readonly showIcon?: boolean;
  readonly focusOnError?: boolean;
}

/** The card of notices, questions and small dialogs. Its texts are shown as they come. */
export function FeedbackCard({
  message,
  title,
  tone = "info",
  children,
  onDismiss,
  showIcon = true,
}: FeedbackCardProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  const margin = useTextsAlone() ? 8 : 24;
  const available = Math.max(0, useWindowDimensions().width - 2 * margin);
  const widest = Math.min(380, available);
  const holdsControls = children !== undefined && children !== null;
  return (
    <View
      style={[
        styles.card,
        {
          minWidth: Math.min(168, available),
          maxWidth: widest,
          borderColor: theme.dark ? "#ffffff70" : theme.line,
          backgroundColor: theme.dark ? "#242424" : theme.surface,
        },
        holdsControls && { width: widest },
      ]}
    >
      <View style={styles.texts}>
        {tone === "success" && showIcon ? <LazySuccessBadge color={theme.iconInk} /> : null}
        {title ? (
          <UnbrokenText role="heading" aria-level={2} style={[styles.title, { color: theme.text }]}>
            {title}
          </UnbrokenText>
        ) : null}
        {message ? (
          <UnbrokenText
            aria-live="polite"
            role={tone === "error" ? "alert" : undefined}
            style={[styles.message, { color: theme.text }]}
          >
            {message}
          </UnbrokenText>
        ) : null}
      </View>
      {holdsControls ? <View style={styles.controls}>{children}</View> : null}
      {onDismiss && !holdsControls ? (
        <Pressable
          role="button"
          aria-label={choose("轻触收起提示", "Tap to dismiss notice")}
          onPress={onDismiss}
          style={styles.dismiss}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    alignSelf: "center",
    padding: 20,
    borderRadius: 18,
    borderWidth: 1,
    boxShadow: "0px 4px 12px rgba(0, 0, 0, 0.14)",
  },
  texts: { alignItems: "center", gap: 10 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: "600", textAlign: "center" },
  message: { fontSize: 14, lineHeight: 20, textAlign: "center" },
  controls: { marginTop: 16 },
  dismiss: { position: "absolute", top: -20, right: -20, bottom: -20, left: -20 },
});
