import { StyleSheet, Text, View } from "react-native";
import type { SharedValue } from "react-native-reanimated";
import type { Appearance } from "../../../core/kernel/appearance";
import { useLocale } from "../../i18n/LocaleContext";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { useTextsAlone } from "../../ui/theme/narrowWindow";
import { useTheme } from "../../ui/theme/ThemeContext";
import { IllustratedWallpaper, WallpaperShade } from "../../ui/theme/wallpaper";

export interface AppearancePreviewProps {
  readonly preferences: Appearance;
  /** Percent; follows the finger on the slider. */
  readonly dimming: SharedValue<number>;
}

/** A little chat in the chosen look. */
export function AppearancePreview({ preferences, dimming }: AppearancePreviewProps) {
  const theme = useTheme();
  const { t, choose, rtl, textAlign } = useLocale();
  const { messageSize, wallpaper, wallpaperDimming } = preferences;
  const text = { fontSize: messageSize, lineHeight: messageSize + 6, textAlign };
  const textsAlone = useTextsAlone();
  const bubble = [styles.bubble, textsAlone && styles.full];
  const start = rtl ? "flex-end" : "flex-start";
  const end = rtl ? "flex-start" : "flex-end";
  return (
    <View
      style={[
        styles.card,
        textsAlone && styles.tight,
        { backgroundColor: theme.wallpaper, borderColor: theme.line },
      ]}
    >
      <GlassMaterial tone="ambient" />
      <IllustratedWallpaper id={wallpaper} dark={theme.dark} />
      {wallpaper === "solid" ? null : <WallpaperShade amount={wallpaperDimming} live={dimming} />}
      <View style={[bubble, { alignSelf: start, backgroundColor: theme.incoming }]}>
        <GlassMaterial tone="bubble-in" radius={18} />
        <Text style={[text, { color: theme.text }]}>
          {choose(
            "今天海风很舒服，换个喜欢的颜色和壁纸吧。",
            "Pick a color theme and chat wallpaper you like.",
          )}
        </Text>
      </View>
      <View style={[bubble, { alignSelf: end, backgroundColor: theme.outgoing }]}>
        <GlassMaterial tone="bubble-out" radius={18} />
        <Text style={[text, { color: theme.outgoingText }]}>
          {t("这是一条字号预览消息。你好，栎聊！")}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    marginTop: 12,
    marginHorizontal: 12,
    paddingHorizontal: 14,
    paddingVertical: 20,
    borderRadius: 20,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: "hidden",
    gap: 12,
  },
  tight: { paddingHorizontal: 4 },
  full: { maxWidth: "100%" },
  bubble: {
    maxWidth: "84%",
    paddingHorizontal: 14,
    paddingVertical: 9,
    borderRadius: 18,
    overflow: "hidden",
  },
});
