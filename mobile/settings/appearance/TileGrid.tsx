import type { ReactNode } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { useTextsAlone } from "../../ui/theme/narrowWindow";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { UnbrokenText } from "../../ui/theme/UnbrokenText";

/** Tiles, three to a line or two in a narrow window, in the direction of reading. */
export function TileGrid({ children }: { readonly children: ReactNode }) {
  const { rowDirection } = useLocale();
  return <View style={[styles.grid, { flexDirection: rowDirection }]}>{children}</View>;
}

export interface TileProps {
  /** A Chinese source text. */
  readonly title: string;
  readonly selected: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
  /** Draws a frame around the selected tile. */
  readonly framed?: boolean;
  readonly children: ReactNode;
}

/** A picture with its name under it, one of a set to choose from. */
export function Tile({ title, selected, disabled, onPress, framed = false, children }: TileProps) {
  const theme = useTheme();
  const { t } = useLocale();
  const textsAlone = useTextsAlone();
  const frame =
    framed && selected
      ? { borderColor: theme.accentLine, backgroundColor: theme.accentTint }
      : undefined;
  return (
    <Pressable
      role="button"
      aria-label={t(title)}
      accessibilityState={{ selected, disabled }}
      aria-pressed={selected}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.tile,
        textsAlone && styles.wide,
        framed && styles.framed,
        frame,
        pressed && s.dim,
      ]}
    >
      {children}
      <UnbrokenText
        numberOfLines={2}
        style={[
          styles.title,
          selected ? { color: theme.accentText, fontWeight: "600" } : { color: theme.text },
        ]}
      >
        {t(title)}
      </UnbrokenText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  grid: { flexWrap: "wrap", padding: 10, columnGap: "3.5%", rowGap: 10 },
  tile: { width: "31%", alignItems: "center", gap: 6 },
  wide: { width: "48%" },
  framed: { paddingVertical: 10, borderRadius: 14, borderWidth: 1.5, borderColor: "transparent" },
  title: { maxWidth: "100%", fontSize: 12, lineHeight: 17, textAlign: "center" },
});
