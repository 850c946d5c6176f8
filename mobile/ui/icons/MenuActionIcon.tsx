/*
 * Turns the name of an action into a line icon. The strokes carry no colour of their own:
 * lineIconSource wraps them in an svg element that sets it, and NativeImage shows the resulting
 * address. Icons with equal strokes, size and colour share one address while it stays in the cache
 * of lineIconSource.
 */
import { memo } from "react";
import { View } from "react-native";
import { decoration } from "../theme/hidden";
import { useTheme } from "../theme/ThemeContext";
import { iconColor } from "../theme/theme";
import { lineIconSource } from "./iconSources";
import { NativeImage } from "./NativeImage";

/** Strokes in a box of 24 points. */
const STROKES = {
  reply: '<path d="M9 14 4 9l5-5"/><path d="M4 9h10a6 6 0 0 1 6 6v4"/>',
  copy: '<rect x="9" y="9" width="11.5" height="11.5" rx="2.8"/><path d="M5.6 15a2.1 2.1 0 0 1-2.1-2.1V5.6a2.1 2.1 0 0 1 2.1-2.1h7.3A2.1 2.1 0 0 1 15 5.6"/>',
  edit: '<path d="m4 20 1.1-4.4L16.3 4.4a2 2 0 0 1 2.8 0l.5.5a2 2 0 0 1 0 2.8L8.4 18.9 4 20Z"/><path d="m14.3 6.4 3.3 3.3"/>',
  pin: '<path d="M8.5 3.8h7l-.9 6 3.2 3.6H6.2l3.2-3.6-.9-6Z"/><path d="M12 13.4v6.8"/>',
  forward: '<path d="m15 14 5-5-5-5"/><path d="M20 9H10a6 6 0 0 0-6 6v4"/>',
  report: '<circle cx="12" cy="12" r="8.6"/><path d="M12 7.8v5"/><path d="M12 16.1v.1"/>',
  delete:
    '<path d="M4.5 6.6h15"/><path d="M9 6.4V5a1.2 1.2 0 0 1 1.2-1.2h3.6A1.2 1.2 0 0 1 15 5v1.4"/><path d="m6.3 6.8.8 11.5a2 2 0 0 0 2 1.9h5.8a2 2 0 0 0 2-1.9l.8-11.5"/><path d="M10.2 10.6v5.6"/><path d="M13.8 10.6v5.6"/>',
  select: '<circle cx="12" cy="12" r="8.6"/><path d="m8.4 12.2 2.5 2.5 4.8-5.2"/>',
} as const;

/**
 * Derived from the table, so a new entry there is a permitted name at once.
 */
export type MenuActionIconName = keyof typeof STROKES;

export interface MenuActionIconProps {
  readonly name: MenuActionIconName;
  readonly color: string;
  readonly size?: number;
}

export const MenuActionIcon = memo(function MenuActionIcon({
  name,
  color,
  size = 19,
}: MenuActionIconProps) {
  // The stroke width below is in units of the 24 box: at size 19, 1.85 comes out as about 1.46
  // points.
  const theme = useTheme();
  const box = { width: size, height: size };
  return (
    <View {...decoration} style={[box, { pointerEvents: "none" }]}>
      <NativeImage
        source={lineIconSource(STROKES[name], 1.85, size, iconColor(theme, color))}
        style={box}
        memoryCache
      />
    </View>
  );
});
