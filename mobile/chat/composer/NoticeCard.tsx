import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface NoticeCardProps {
  /** Translated. */
  readonly text?: string;
  /** Something went wrong. */
  readonly alert?: boolean;
  readonly action?: string;
  readonly disabled?: boolean;
  readonly onPress?: () => void;
}

/** What hangs below the header of a chat until something is done about it. */
export function NoticeCard({ text, alert = false, action, disabled, onPress }: NoticeCardProps) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return (
    <View style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.line }]}>
      {text ? (
        <Text
          {...(alert ? { role: "alert" } : { "aria-live": "polite" })}
          style={[styles.text, !action && styles.alone, { color: theme.text, textAlign }]}
        >
          {text}
        </Text>
      ) : null}
      {action && onPress ? (
        <Action title={action} secondary disabled={disabled} onPress={onPress} />
      ) : null}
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
  text: { marginTop: 8, fontSize: 14, lineHeight: 20 },
  alone: { marginBottom: 8 },
});
