import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface NoticeCardProps {
  /** Translated. */
  readonly text?: string;
  /** Something went wrong. */
  readonly alert?: boolean;
  /** The button that does something about it. */
  readonly children?: ReactNode;
}

/** What hangs below the header of a chat until something is done about it. */
export function NoticeCard({ text, alert = false, children }: NoticeCardProps) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return (
    <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
      {text ? (
        <Text
          {...(alert ? { role: "alert" } : { "aria-live": "polite" })}
          style={[styles.text, { color: theme.text, textAlign }]}
        >
          {text}
        </Text>
      ) : null}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    marginHorizontal: 12,
    marginTop: 4,
    paddingHorizontal: 16,
    paddingVertical: 4,
    borderRadius: 18,
    borderWidth: StyleSheet.hairlineWidth,
  },
  text: { marginVertical: 8, fontSize: 14, lineHeight: 20 },
});
