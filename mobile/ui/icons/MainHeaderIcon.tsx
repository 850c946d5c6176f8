import { memo } from "react";
import { useTheme } from "../theme/ThemeContext";
import { iconColor } from "../theme/theme";
import { type LineIconName, lineIconSource } from "./mainHeaderIcons";
import { NativeImage } from "./NativeImage";
import { NavigationGlyph } from "./NavigationGlyph";

export interface MainHeaderIconProps {
  readonly name: LineIconName | "scan" | "qr";
  readonly color: string;
  readonly size?: number;
}

export const MainHeaderIcon = memo(function MainHeaderIcon({
  name,
  color,
  size = 22,
}: MainHeaderIconProps) {
  const drawn = iconColor(useTheme(), color);
  if (name === "scan" || name === "qr") {
    return <NavigationGlyph name={name} size={size} color={color} />;
  }
  return (
    <NativeImage
      source={lineIconSource(name, size, drawn)}
      style={{ width: size, height: size }}
      memoryCache
    />
  );
});
