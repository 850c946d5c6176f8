/*
 * Draws a glyph centred in a circle and scales it with the circle at 20 to 42: a size of 30 gives
 * Math.round(14.29) = 14. The flags choose the colours and whether a layer of glass lies beneath
 * the glyph.
 */
import { View } from "react-native";
import { GlassMaterial } from "../theme/GlassMaterial";
import { useTheme } from "../theme/ThemeContext";
import type { GlyphName } from "./glyphs";
import { NativeIcon } from "./NativeIcon";

export interface IconBadgeProps {
  readonly name: GlyphName;
  readonly size?: number;
  readonly danger?: boolean;
  readonly glass?: boolean;
  readonly neutral?: boolean;
}

/** A round icon, mostly at the start of a settings row. */
export function IconBadge({
  name,
  size = 42,
  danger = false,
  glass = false,
  neutral = true,
}: IconBadgeProps) {
  const theme = useTheme();
  // As neutral is true by default, the accent background needs neutral set to false and no glass.
  const plain = glass || neutral;
  // Danger overrides this colour below.
  const quiet = neutral ? theme.secondary : theme.iconInk;
  return (
    <View
      style={{
        width: size,
        height: size,
        borderRadius: size / 2,
        alignItems: "center",
        justifyContent: "center",
        backgroundColor: plain ? theme.field : theme.accentSoft,
      }}
    >
      {plain ? <GlassMaterial tone="badge" radius={size / 2} /> : null}
      <NativeIcon
        name={name}
        size={Math.round((size * 20) / 42)}
        color={danger ? theme.danger : quiet}
      />
    </View>
  );
}
