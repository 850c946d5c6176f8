/*
 * Draws a header icon in one of two ways. The entries of LINES become an SVG address with a stroke
 * of 1.4, while scan and qr go to NavigationGlyph, which builds them from views.
 */
import { memo } from "react";
import { useTheme } from "../theme/ThemeContext";
import { iconColor } from "../theme/theme";
import { lineIconSource } from "./iconSources";
import { NativeImage } from "./NativeImage";
import { NavigationGlyph } from "./NavigationGlyph";

const LINES = {
  loader: '<path d="M14.8 3.45a9 9 0 1 0 5.75 5.75"/>',
  sort: '<path d="M8 4v16m-4 -4l4 4l4 -4M16 20v-16m-4 4l4 -4l4 4"/>',
  alphabet: '<path d="M3 15l3.5 -10l3.5 10M4.2 11.6h4.6M14 5h7l-7 10h7M3 20h18"/>',
  share:
    '<path d="M12 15v-12m-4 4l4 -4l4 4M5 12v6a2.5 2.5 0 0 0 2.5 2.5h9a2.5 2.5 0 0 0 2.5 -2.5v-6"/>',
} as const;

export interface MainHeaderIconProps {
  readonly name: keyof typeof LINES | "scan" | "qr";
  readonly color: string;
  readonly size?: number;
}

export const MainHeaderIcon = memo(function MainHeaderIcon({
  name,
  color,
  size = 22,
}: MainHeaderIconProps) {
  // Called before the branch, because hooks must run in the same order when name changes.
  // NavigationGlyph gets the raw colour, as it applies iconColor itself.
  const drawn = iconColor(useTheme(), color);
  if (name === "scan" || name === "qr") {
    return <NavigationGlyph name={name} size={size} color={color} />;
  }
  return (
    <NativeImage
      source={lineIconSource(LINES[name], 1.4, size, drawn)}
      style={{ width: size, height: size }}
      memoryCache
    />
  );
});
