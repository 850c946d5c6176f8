/*
 * Shows a count in a pill that is as wide as it is high for one character and grows with longer
 * text. A known count stands on the accent with glass, an unknown one as an ellipsis on the quiet
 * field colour.
 */
import { Platform, StyleSheet, Text, View } from "react-native";
import { GlassMaterial } from "../theme/GlassMaterial";
import { useTheme } from "../theme/ThemeContext";

export interface UnreadBadgeProps {
  /** Absent while it is not known. */
  readonly count: number | undefined;
  readonly compact?: boolean;
}

export function UnreadBadge({ count, compact = false }: UnreadBadgeProps) {
  const theme = useTheme();
  // Only a known zero hides the badge; undefined goes on to the ellipsis.
  if (count === 0) return null;
  const height = compact ? 18 : 24;
  const cap = compact ? 99 : 999;
  // The cap itself is still written out: a compact badge shows 99 as it is and 100 as 99+.
  const text = count === undefined ? "…" : count > cap ? `${cap}+` : String(count);
  const known = count !== undefined;
  return (
    <View
      style={{
        minWidth: height,
        height,
        borderRadius: height / 2,
        paddingHorizontal: text.length > 1 ? 5 : 0,
        alignItems: "center",
        justifyContent: "center",
        backgroundColor: known ? theme.accent : theme.field,
      }}
    >
      {known ? <GlassMaterial tone="badge" amber radius={height / 2} /> : null}
      <Text
        numberOfLines={1}
        allowFontScaling={false}
        style={[
          styles.count,
          {
            color: known ? theme.onAccent : theme.secondary,
            fontSize: compact ? 10 : 12,
            lineHeight: height,
          },
        ]}
      >
        {text}
      </Text>
    </View>
  );
}

/**
 * Digits of equal width keep the badge from shifting when 11 becomes 12.
 */
const styles = StyleSheet.create({
  count: {
    fontWeight: "500",
    fontVariant: ["tabular-nums"],
    textAlign: "center",
    textAlignVertical: "center",
    includeFontPadding: false,
    // What a phone is told above.
    ...(Platform.OS === "web" && { textSizeAdjust: "none" }),
    ...(Platform.OS === "android" && { fontFamily: "sans-serif-medium" }),
  },
});
