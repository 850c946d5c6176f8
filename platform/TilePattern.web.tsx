import { StyleSheet, View, type ViewStyle } from "react-native";
import type { BundledPicture, TilePatternProps } from "./doors";

const addressOf = (tile: BundledPicture) => (typeof tile === "object" ? tile.uri : String(tile));

/** The browser repeats the tile itself. */
export function TilePattern({ tile, tileSize, fill, opacity }: TilePatternProps) {
  const mask = {
    maskImage: `url("${addressOf(tile)}")`,
    maskSize: `${tileSize}px ${tileSize}px`,
    maskRepeat: "repeat",
  };
  return <View style={[StyleSheet.absoluteFill, fill, { opacity }, mask as ViewStyle]} />;
}

/** Fetches and decodes the tile, so that the first chat opens with its pattern. */
export function prepareTile(tile: BundledPicture): void {
  const image = new Image();
  image.src = addressOf(tile);
  // A tile that can't be read now is asked for again when it is drawn.
  image.decode().catch(() => undefined);
}
