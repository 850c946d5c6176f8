/*
 * Shows a glyph as a picture: the theme settles the colour, iconSource makes the address for it,
 * and NativeImage draws that in a box which lets touches through.
 */
import { memo } from "react";
import { View } from "react-native";
import { decoration } from "../theme/hidden";
import { useTheme } from "../theme/ThemeContext";
import { iconColor } from "../theme/theme";
import type { GlyphName } from "./glyphs";
import { iconSource } from "./iconSources";
import { NativeImage } from "./NativeImage";

export interface NativeIconProps {
  readonly name: GlyphName;
  readonly size?: number;
  readonly color?: string | undefined;
  /** The filled form. */
  readonly selected?: boolean;
  /** Follows the accent of the colour scheme, which icons otherwise do not. */
  readonly schemeAccent?: boolean;
}

export const NativeIcon = memo(function NativeIcon({
  name,
  size = 22,
  color,
  selected = false,
  schemeAccent = false,
}: NativeIconProps) {
  const theme = useTheme();
  // schemeAccent wins over a given color and skips iconColor. Otherwise a missing color falls back
  // to iconInk, and either one passes through iconColor.
  const drawn = schemeAccent ? theme.accentText : iconColor(theme, color ?? theme.iconInk);
  const box = { width: size, height: size };
  return (
    <View {...decoration} style={[box, { pointerEvents: "none" }]}>
      <NativeImage source={iconSource(name, size, drawn, selected)} style={box} memoryCache />
    </View>
  );
});
