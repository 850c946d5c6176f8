import type { ChatWallpaperId } from "../../../core/kernel/appearance";

export type IllustratedWallpaperId = Exclude<ChatWallpaperId, "solid">;

export interface WallpaperColors {
  /** Four colours of the ground. */
  readonly base: readonly string[];
  /** The pattern in one colour, or in a fall of four. */
  readonly ink: readonly string[];
  readonly opacity: number;
}

export const wallpaperColors: Readonly<
  Record<
    IllustratedWallpaperId,
    { readonly light: WallpaperColors; readonly dark: WallpaperColors }
  >
> = {
  "velmar-paradise": {
    light: {
      base: ["#fcd4ae", "#f4c6d2", "#f8bc98", "#fae0ba"],
      ink: ["#7c4e3d"],
      opacity: 0.25,
    },
    dark: {
      base: ["#180f0a", "#0a0708", "#100a08", "#120b07"],
      ink: ["#ffa860", "#e4708a", "#f88a3f", "#ffb66e"],
      opacity: 0.28,
    },
  },
  "cosmos-odyssey": {
    light: {
      base: ["#7aa2e8", "#c6a0d4", "#949ce4", "#dab0cc"],
      ink: ["#453b7b"],
      opacity: 0.26,
    },
    dark: {
      base: ["#0b101c", "#120b16", "#0f0d1c", "#0a0c16"],
      ink: ["#6caeff", "#e088d0", "#9a8aff", "#86a8ff"],
      opacity: 0.3,
    },
  },
  "botanical-garden": {
    light: {
      base: ["#a6dabe", "#aed8ca", "#d0e4c2", "#9ad0b6"],
      ink: ["#3c6d51"],
      opacity: 0.26,
    },
    dark: {
      base: ["#091611", "#07100e", "#0c1810", "#0a140f"],
      ink: ["#4ed6a0", "#5cccba", "#98de92", "#74daa8"],
      opacity: 0.28,
    },
  },
  "cat-cafe": {
    light: {
      base: ["#f5c2ce", "#eeb8cc", "#fad6c4", "#f8ced4"],
      ink: ["#844856"],
      opacity: 0.25,
    },
    dark: {
      base: ["#1a0d12", "#120a0f", "#180f0e", "#160c10"],
      ink: ["#ff8cae", "#f284c0", "#ffb68e", "#ffa4b6"],
      opacity: 0.32,
    },
  },
  "ocean-voyage": {
    light: {
      base: ["#90c6f0", "#86baea", "#9cdee2", "#a4d4ec"],
      ink: ["#335e83"],
      opacity: 0.26,
    },
    dark: {
      base: ["#09131e", "#070e18", "#08161a", "#0a121c"],
      ink: ["#56b8ff", "#60a2ff", "#4cdad4", "#68cef4"],
      opacity: 0.29,
    },
  },
  "minimal-magic": {
    light: {
      base: ["#bec0e2", "#b6c4de", "#d0c4e8", "#cabee0"],
      ink: ["#4e4a76"],
      opacity: 0.26,
    },
    dark: {
      base: ["#0f0d18", "#0b0c14", "#130e1a", "#100d16"],
      ink: ["#aea2ff", "#94b6f4", "#d2aeff", "#c4b8f8"],
      opacity: 0.28,
    },
  },
};
