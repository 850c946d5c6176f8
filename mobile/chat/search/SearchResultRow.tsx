import { memo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { useTheme } from "../../ui/theme/ThemeContext";
import { type SearchNeedle, searchSnippet } from "./searchSnippet";

export interface HighlightedSnippetProps {
  readonly text: string;
  readonly needle: SearchNeedle;
  readonly at: number;
  readonly color: string;
  readonly accent: string;
  readonly textAlign: "left" | "right";
}

export function HighlightedSnippet(props: HighlightedSnippetProps) {
  const { text, needle, at, color, accent, textAlign } = props;
  return (
    <Text numberOfLines={2} style={[styles.snippet, { color, textAlign }]}>
      {searchSnippet(text, needle, at).map((part) => (
        <Text key={part.start} style={part.isMatch && [styles.match, { color: accent }]}>
          {part.text}
        </Text>
      ))}
    </Text>
  );
}

export interface SearchResultRowProps {
  readonly id: string;
  readonly senderId: string;
  readonly senderName: string;
  readonly avatarName: string;
  readonly active: boolean;
  readonly timeText: string;
  readonly divider: boolean;
  readonly text: string;
  readonly at: number;
  readonly needle: SearchNeedle;
  readonly jump: (id: string) => void;
}

export const SearchResultRow = memo(function SearchResultRow(props: SearchResultRowProps) {
  const { id, senderId, senderName, avatarName, active, timeText, divider, jump } = props;
  const theme = useTheme();
  const { rowDirection, textAlign } = useLocale();
  return (
    <Pressable
      role="button"
      onPress={() => jump(id)}
      style={({ pressed }) => [
        styles.row,
        { flexDirection: rowDirection },
        pressed && { backgroundColor: theme.field },
      ]}
    >
      <Avatar name={avatarName} userId={senderId} size={42} readEnabled={active} />
      <View style={[styles.content, divider && [styles.divider, { borderTopColor: theme.line }]]}>
        <View style={[styles.head, { flexDirection: rowDirection }]}>
          <Text numberOfLines={1} style={[styles.name, { color: theme.text, textAlign }]}>
            {senderName}
          </Text>
          <Text style={[styles.time, { color: theme.secondary }]}>{timeText}</Text>
        </View>
        <HighlightedSnippet
          text={props.text}
          needle={props.needle}
          at={props.at}
          color={theme.secondary}
          accent={theme.accentText}
          textAlign={textAlign}
        />
      </View>
    </Pressable>
  );
});

const styles = StyleSheet.create({
  row: { paddingHorizontal: 20, alignItems: "center", gap: 14 },
  content: { flex: 1, minWidth: 0, minHeight: 66, paddingVertical: 10, justifyContent: "center" },
  divider: { borderTopWidth: StyleSheet.hairlineWidth },
  head: { alignItems: "center", gap: 8 },
  name: { flex: 1, minWidth: 0, fontSize: 15, lineHeight: 21, fontWeight: "600" },
  time: { fontSize: 12, lineHeight: 17, fontVariant: ["tabular-nums"] },
  snippet: { fontSize: 14, lineHeight: 20 },
  match: { fontWeight: "700" },
});
