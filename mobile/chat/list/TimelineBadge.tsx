import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useTheme } from "../../ui/theme/ThemeContext";

/** A small pill in the middle of the timeline: a day, or something that happened. */
export const TimelineBadge = memo(function TimelineBadge({ text }: { readonly text: string }) {
  const theme = useTheme();
  // Hardly translucent: the day at the top lies over messages.
  const ground = theme.dark ? "#2b2826f2" : "#ebe6e1f2";
  return (
    <View style={[styles.badge, { backgroundColor: ground, borderColor: theme.line }]}>
      <Text style={[styles.text, { color: theme.text }]}>{text}</Text>
    </View>
  );
});

const styles = StyleSheet.create({
  badge: {
    alignSelf: "center",
    maxWidth: "100%",
    paddingHorizontal: 11,
    paddingVertical: 4,
    borderRadius: 13,
    borderWidth: StyleSheet.hairlineWidth,
  },
  text: { fontSize: 12, lineHeight: 17, fontWeight: "600", textAlign: "center" },
});
