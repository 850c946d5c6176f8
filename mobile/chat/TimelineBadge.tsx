import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useTheme } from "../ui/ThemeContext";

/** A small pill in the middle of the timeline: a day, or something that happened. */
export const TimelineBadge = memo(function TimelineBadge({ text }: { readonly text: string }) {
  const theme = useTheme();
  const ground = theme.dark ? "#1f1f1fd9" : "#ffffffc9";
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
