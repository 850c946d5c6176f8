import type { Ref } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { FittedText } from "../../../platform/FittedText";
import { useLocale } from "../../i18n/LocaleContext";
import type { GlyphName } from "../../ui/icons/glyphs";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { useTextsAlone } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";

export interface ProfileActionProps {
  readonly title: string;
  readonly icon: GlyphName | "bell-off";
  readonly disabled?: boolean;
  readonly onPress: () => void;
  /** For opening a menu beside the button. */
  readonly buttonRef?: Ref<View>;
}

/** One of the buttons under the name of a person or group, all of the same width. */
export function ProfileAction({
  title,
  icon,
  disabled = false,
  onPress,
  buttonRef,
}: ProfileActionProps) {
  const theme = useTheme();
  const { t } = useLocale();
  const textsAlone = useTextsAlone();
  const isCrossed = icon === "bell-off";
  return (
    <View ref={buttonRef} collapsable={false} style={[styles.place, textsAlone && styles.half]}>
      <Pressable
        role="button"
        aria-label={t(title)}
        disabled={disabled}
        onPress={onPress}
        style={({ pressed }) => [
          styles.button,
          { backgroundColor: theme.surface },
          (pressed || disabled) && s.dim,
        ]}
      >
        <GlassMaterial tone="card" radius={18} />
        <View>
          <NativeIcon name={isCrossed ? "bell" : icon} size={24} color={theme.text} />
          {isCrossed ? <View style={[styles.bar, { backgroundColor: theme.iconPrimary }]} /> : null}
        </View>
        <FittedText smallest={0.7} style={[styles.label, { color: theme.text }]}>
          {t(title)}
        </FittedText>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  place: { flex: 1, minWidth: 0 },
  half: { flexBasis: "40%" },
  button: {
    minHeight: 68,
    paddingHorizontal: 6,
    paddingVertical: 10,
    borderRadius: 18,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
    gap: 6,
  },
  bar: {
    position: "absolute",
    top: 11,
    left: -1,
    width: 26,
    height: 2,
    borderRadius: 1,
    transform: [{ rotate: "45deg" }],
  },
  label: { fontSize: 13, lineHeight: 18, fontWeight: "500", textAlign: "center" },
});
