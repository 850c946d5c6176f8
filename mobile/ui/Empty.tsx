/*
 * Draws a centred icon in a circle with a title and, if given, a line of detail, both translated
 * here.
 */
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import type { GlyphName } from "./icons/glyphs";
import { NativeIcon } from "./icons/NativeIcon";
import { useTheme } from "./theme/ThemeContext";

/**
 * Title and detail are passed to t, so callers hand over the untranslated text. An empty detail is
 * left out like a missing one, and the gap before it goes too.
 */
export interface EmptyProps {
  readonly title: string;
  readonly detail?: string | undefined;
  readonly neutral?: boolean;
  readonly icon?: GlyphName;
}

/** Stands in a list that has nothing to show. */
export function Empty({ title, detail, neutral = true, icon = "chat" }: EmptyProps) {
  // The neutral flag, on by default, picks the muted colours for circle and icon together; false
  // picks the accent pair.
  const theme = useTheme();
  const { t } = useLocale();
  return (
    <View style={styles.block}>
      <View style={[styles.circle, { backgroundColor: neutral ? theme.field : theme.accentSoft }]}>
        <NativeIcon name={icon} size={24} color={neutral ? theme.secondary : theme.iconInk} />
      </View>
      <Text style={[styles.title, { color: theme.text }]}>{t(title)}</Text>
      {detail ? <Text style={[styles.detail, { color: theme.secondary }]}>{t(detail)}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: "center", paddingHorizontal: 28, paddingVertical: 48, gap: 8 },
  circle: {
    width: 56,
    height: 56,
    borderRadius: 28,
    alignItems: "center",
    justifyContent: "center",
  },
  title: { fontSize: 18, lineHeight: 26, fontWeight: "500", textAlign: "center" },
  detail: { maxWidth: 320, fontSize: 14, lineHeight: 20, textAlign: "center" },
});
