import { StyleSheet, View } from "react-native";
import type { ChatWallpaperId } from "../../../core/kernel/appearance";
import { Gradient } from "../../../platform/Gradient";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useTheme } from "../../ui/theme/ThemeContext";
import { nativeWallpaperSource } from "../../ui/theme/wallpaperPictures";
import { Tile, type TileProps } from "./TileGrid";

export interface WallpaperTileProps extends Omit<TileProps, "framed" | "children"> {
  readonly id: ChatWallpaperId;
}

export function WallpaperTile({ id, ...tile }: WallpaperTileProps) {
  const theme = useTheme();
  const picture = nativeWallpaperSource(id, theme.dark);
  const { selected } = tile;
  const border = selected
    ? { borderWidth: 2.5, borderColor: theme.accentLine }
    : { borderWidth: 1, borderColor: theme.line };
  return (
    <Tile {...tile}>
      <View style={[styles.picture, border]}>
        {picture === undefined ? (
          <PlainWallpaper />
        ) : (
          <NativeImage source={picture} fit="cover" memoryCache style={StyleSheet.absoluteFill} />
        )}
        {selected ? (
          <View style={[styles.badge, { backgroundColor: theme.accent }]}>
            <NativeIcon name="check" size={14} color={theme.onAccent} />
          </View>
        ) : null}
      </View>
    </Tile>
  );
}

/** The wallpaper without a picture, with two bubbles on it. */
function PlainWallpaper() {
  const theme = useTheme();
  const { rtl } = useLocale();
  const [start, end] = rtl
    ? (["flex-end", "flex-start"] as const)
    : (["flex-start", "flex-end"] as const);
  return (
    <View style={[StyleSheet.absoluteFill, styles.plain]}>
      <Gradient
        colors={theme.ambientColors}
        stops={[0, 0.32, 0.72, 1]}
        from={[0.72, 0]}
        to={[0.28, 1]}
        style={StyleSheet.absoluteFill}
      />
      <View
        style={[styles.bar, { width: "62%", alignSelf: start, backgroundColor: theme.incoming }]}
      />
      <View
        style={[styles.bar, { width: "58%", alignSelf: end, backgroundColor: theme.outgoing }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  picture: { width: "100%", aspectRatio: 0.82, borderRadius: 14, overflow: "hidden" },
  badge: {
    position: "absolute",
    top: 6,
    right: 6,
    width: 22,
    height: 22,
    borderRadius: 11,
    alignItems: "center",
    justifyContent: "center",
  },
  plain: { justifyContent: "center", padding: 10, gap: 8 },
  bar: { height: 14, borderRadius: 7 },
});
