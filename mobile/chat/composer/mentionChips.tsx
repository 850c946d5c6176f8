import { StyleSheet, Text, View } from "react-native";
import { type GroupMention, mentionKey } from "../../../core/messages/mentionRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface NativeMentionTargetsProps {
  readonly mentions: readonly GroupMention[] | undefined;
}

/** Whom a text mentions. */
export function NativeMentionTargets({ mentions = [] }: NativeMentionTargetsProps) {
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  if (mentions.length === 0) return null;
  const allLabel = choose("所有人", "All members");
  return (
    <View
      role="group"
      aria-label={choose("提及对象", "Mentioned members")}
      style={[styles.chips, { flexDirection: rowDirection }]}
    >
      {mentions.map((target) => {
        const name = target.kind === "all" ? allLabel : target.displayName;
        return (
          <Text
            key={mentionKey(target)}
            numberOfLines={1}
            aria-label={target.kind === "all" ? name : `${name}, ${target.userId}`}
            style={[
              styles.chip,
              { color: theme.accentText, backgroundColor: theme.surface, borderColor: theme.line },
            ]}
          >
            {`@${name}`}
          </Text>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  chips: { flexWrap: "wrap", gap: 4 },
  chip: {
    maxWidth: "100%",
    paddingHorizontal: 9,
    paddingVertical: 3,
    borderRadius: 11,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: "hidden",
    fontSize: 13,
    lineHeight: 17,
  },
});
