import type { ChatWallpaperId } from "../../../core/kernel/appearance";
import type { BundledPicture } from "../../../platform/doors";
import type { IllustratedWallpaperId } from "./wallpaperColors";

interface WallpaperPictures {
  readonly tile: BundledPicture;
  readonly light: BundledPicture;
  readonly dark: BundledPicture;
}

// The bundler finds only addresses that are written out.
const pictures: Readonly<Record<IllustratedWallpaperId, WallpaperPictures>> = {
  "velmar-paradise": {
    tile: require("../../../assets/wallpapers/velmar-paradise-tile.webp"),
    light: require("../../../assets/wallpapers/velmar-paradise-light.jpg"),
    dark: require("../../../assets/wallpapers/velmar-paradise-dark.jpg"),
  },
  "cosmos-odyssey": {
    tile: require("../../../assets/wallpapers/cosmos-odyssey-tile.webp"),
    light: require("../../../assets/wallpapers/cosmos-odyssey-light.jpg"),
    dark: require("../../../assets/wallpapers/cosmos-odyssey-dark.jpg"),
  },
  "botanical-garden": {
    tile: require("../../../assets/wallpapers/botanical-garden-tile.webp"),
    light: require("../../../assets/wallpapers/botanical-garden-light.jpg"),
    dark: require("../../../assets/wallpapers/botanical-garden-dark.jpg"),
  },
  "cat-cafe": {
    tile: require("../../../assets/wallpapers/cat-cafe-tile.webp"),
    light: require("../../../assets/wallpapers/cat-cafe-light.jpg"),
    dark: require("../../../assets/wallpapers/cat-cafe-dark.jpg"),
  },
  "ocean-voyage": {
    tile: require("../../../assets/wallpapers/ocean-voyage-tile.webp"),
    light: require("../../../assets/wallpapers/ocean-voyage-light.jpg"),
    dark: require("../../../assets/wallpapers/ocean-voyage-dark.jpg"),
  },
  "minimal-magic": {
    tile: require("../../../assets/wallpapers/minimal-magic-tile.webp"),
    light: require("../../../assets/wallpapers/minimal-magic-light.jpg"),
    dark: require("../../../assets/wallpapers/minimal-magic-dark.jpg"),
  },
};

export const wallpaperTile = (id: IllustratedWallpaperId): BundledPicture => pictures[id].tile;

/** The whole picture of a wallpaper, for choosing among them. */
export const nativeWallpaperSource = (
  id: ChatWallpaperId,
  dark: boolean,
): BundledPicture | undefined =>
  id !== "solid" && Object.hasOwn(pictures, id) ? pictures[id][dark ? "dark" : "light"] : undefined;
