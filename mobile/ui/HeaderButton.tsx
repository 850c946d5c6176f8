import { Pressable, StyleSheet, Text, View } from "react-native";
import { useLocale } from "../i18n/LocaleContext";
import type { GlyphName } from "./icons/glyphs";
import { NativeIcon } from "./icons/NativeIcon";
import { GlassMaterial } from "./theme/GlassMaterial";
import { s } from "./theme/styles";
import { useTheme } from "./theme/ThemeContext";

export interface HeaderButtonProps {
  readonly title: string;
  readonly onPress: () => void;
  readonly disabled?: boolean;
  /** Shown in place of the title, which is then only read out. */
  readonly icon?: GlyphName | undefined;
  readonly color?: string | undefined;
  readonly outlined?: boolean;
}

export function HeaderButton({
  title,
  onPress,
  disabled = false,
  icon,
  color,
  outlined = false,
}: HeaderButtonProps) {
  const theme = useTheme();
  const { t } = useLocale();
  const drawn = color ?? theme.text;
  return (
    <Pressable
      role="button"
      aria-label={t(title)}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [s.headerAction, (pressed || disabled) && s.dim]}
    >
      {outlined ? (
        <View style={styles.circle}>
          <GlassMaterial liquid radius={19} />
        </View>
      ) : null}
      {icon ? (
        <NativeIcon name={icon} size={22} color={drawn} />
      ) : (
        <Text style={[styles.title, { color: drawn }]}>{t(title)}</Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  circle: {
    position: "absolute",
    alignSelf: "center",
    left: "50%",
    marginLeft: -19,
    width: 38,
    height: 38,
    pointerEvents: "none",
  },
  title: { fontSize: 15, lineHeight: 22, fontWeight: "500" },
});
