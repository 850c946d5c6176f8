import { Pressable, ScrollView, StyleSheet, Text, View } from "react-native";
import type { Locale } from "../../../../core/i18n/locale";
import { FittedText } from "../../../../platform/FittedText";
import { useLocale } from "../../../i18n/LocaleContext";
import type { GlyphName } from "../../../ui/icons/glyphs";
import { IconBadge } from "../../../ui/icons/IconBadge";
import { useTextsAlone } from "../../../ui/theme/narrowWindow";
import { s } from "../../../ui/theme/styles";
import { useTheme } from "../../../ui/theme/ThemeContext";
import type { AttachmentChoice } from "./MediaUploads";

interface Tile {
  readonly kind: AttachmentChoice;
  readonly icon: GlyphName;
  readonly title: (locale: Locale) => string;
}

const TILES: readonly Tile[] = [
  { kind: "image", icon: "image", title: ({ t }) => t("选择图片") },
  { kind: "video", icon: "play", title: ({ t }) => t("选择视频") },
  { kind: "file", icon: "file", title: ({ t }) => t("选择文件") },
  { kind: "camera", icon: "camera", title: ({ choose }) => choose("拍摄照片", "Take Photo") },
  { kind: "record", icon: "video", title: ({ choose }) => choose("拍摄视频", "Record Video") },
];

export interface AttachmentGridProps {
  readonly disabled: boolean;
  readonly onChoose: (kind: AttachmentChoice) => void;
}

/** Where a picture, a film or a file can come from. */
export function AttachmentGrid({ disabled, onChoose }: AttachmentGridProps) {
  const theme = useTheme();
  const locale = useLocale();
  const { t, rowDirection, textAlign } = locale;
  const textsAlone = useTextsAlone();
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
      <Text role="heading" style={[styles.heading, { color: theme.text, textAlign }]}>
        {t("附件")}
      </Text>
      <View style={[styles.grid, { flexDirection: rowDirection }]}>
        {TILES.map(({ kind, icon, title }) => (
          <Pressable
            key={kind}
            role="button"
            aria-label={title(locale)}
            disabled={disabled}
            onPress={() => onChoose(kind)}
            style={({ pressed }) => [
              styles.tile,
              textsAlone && styles.wide,
              (pressed || disabled) && s.dim,
            ]}
          >
            <IconBadge name={icon} size={40} />
            <FittedText wraps smallest={0.7} style={[styles.title, { color: theme.text }]}>
              {title(locale)}
            </FittedText>
          </Pressable>
        ))}
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: 16, paddingTop: 14, gap: 6 },
  heading: { fontSize: 16, lineHeight: 22, fontWeight: "600" },
  grid: { flexWrap: "wrap" },
  tile: { width: `${100 / 3}%`, alignItems: "center", gap: 8, paddingVertical: 12 },
  wide: { width: "50%" },
  title: { maxWidth: "100%", fontSize: 13, lineHeight: 18, textAlign: "center" },
});
