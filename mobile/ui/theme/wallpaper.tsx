import { memo, useMemo, useState } from "react";
import {
  Dimensions,
  type LayoutChangeEvent,
  StyleSheet,
  useWindowDimensions,
  View,
} from "react-native";
import Animated, { type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import type { ChatWallpaperId } from "../../../core/kernel/appearance";
import { backgroundImage } from "../../../platform/backgroundImage";
import { prepareTile, TilePattern } from "../../../platform/TilePattern";
import { decoration } from "./hidden";
import { type IllustratedWallpaperId, wallpaperColors } from "./wallpaperColors";
import {
  type TileGrid,
  WALLPAPER_TILE_SIZE,
  wallpaperGradient,
  wallpaperTileGrid,
} from "./wallpaperGeometry";
import { wallpaperTile } from "./wallpaperPictures";

export interface IllustratedWallpaperProps {
  readonly id: ChatWallpaperId;
  readonly dark: boolean;
  /** Fills the window, as behind a chat. */
  readonly chat?: boolean;
}

/** A soft ground with a small repeating pattern over it; nothing for the plain wallpaper. */
export const IllustratedWallpaper = memo(function IllustratedWallpaper({
  id,
  dark,
  chat = false,
}: IllustratedWallpaperProps) {
  return id === "solid" ? null : <Illustration id={id} dark={dark} chat={chat} />;
});

interface IllustrationProps {
  readonly id: IllustratedWallpaperId;
  readonly dark: boolean;
  readonly chat: boolean;
}

function Illustration({ id, dark, chat }: IllustrationProps) {
  const window = useWindowDimensions();
  const [grid, setGrid] = useState(() =>
    chat ? wallpaperTileGrid(window) : { columns: 0, rows: 0 },
  );
  const pattern = useMemo(() => patternOf(id, dark, grid), [id, dark, grid]);
  const { base } = wallpaperColors[id][dark ? "dark" : "light"];
  const cover = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setGrid((current) => wallpaperTileGrid(layout, current));
  return (
    <View
      {...decoration}
      onLayout={cover}
      style={[StyleSheet.absoluteFill, styles.wallpaper, backgroundImage(wallpaperGradient(base))]}
    >
      {pattern}
    </View>
  );
}

interface PreparedPattern {
  readonly id: IllustratedWallpaperId;
  readonly dark: boolean;
  readonly grid: TileGrid;
  readonly pattern: React.JSX.Element;
}

let prepared: PreparedPattern | undefined;

/** Builds the pattern for the whole window ahead, so that the first chat opens with it. */
export function prepareChatWallpaper(id: IllustratedWallpaperId, dark: boolean): void {
  const grid = wallpaperTileGrid(Dimensions.get("window"));
  prepared = { id, dark, grid, pattern: patternOf(id, dark, grid) };
  prepareTile(wallpaperTile(id));
}

function patternOf(id: IllustratedWallpaperId, dark: boolean, grid: TileGrid): React.JSX.Element {
  const isPrepared =
    prepared?.id === id &&
    prepared.dark === dark &&
    prepared.grid.columns === grid.columns &&
    prepared.grid.rows === grid.rows;
  if (prepared && isPrepared) return prepared.pattern;
  const { ink, opacity } = wallpaperColors[id][dark ? "dark" : "light"];
  return (
    <TilePattern
      {...grid}
      tile={wallpaperTile(id)}
      tileSize={WALLPAPER_TILE_SIZE}
      ink={ink}
      fill={ink.length > 1 ? backgroundImage(wallpaperGradient(ink)) : { backgroundColor: ink[0] }}
      opacity={opacity}
    />
  );
}

export interface WallpaperShadeProps {
  /** Percent. */
  readonly amount: number;
  /** Follows a finger on the dimming slider. */
  readonly live?: SharedValue<number> | undefined;
}

/** Dims the wallpaper under it. */
export function WallpaperShade({ amount, live }: WallpaperShadeProps) {
  const shade = useAnimatedStyle(() => ({ opacity: (live ? live.value : amount) / 100 }));
  return (
    <Animated.View
      {...decoration}
      nativeID="chat-wallpaper-shade"
      style={[StyleSheet.absoluteFill, styles.shade, shade]}
    />
  );
}

const styles = StyleSheet.create({
  wallpaper: { overflow: "hidden", pointerEvents: "none", direction: "ltr" },
  shade: { backgroundColor: "#000", pointerEvents: "none" },
});
