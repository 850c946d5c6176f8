import {
  DEFAULT_CHAT_WALLPAPER,
  DEFAULT_COLOR_SCHEME,
  DEFAULT_WALLPAPER_DIMMING,
  parseChatWallpaper,
  parseColorScheme,
  parseWallpaperDimming,
} from "../../core";
import type { FilesDoor } from "../../platform/doors";
import type { Appearance } from "../ui/page/contracts";

export const DEFAULT_APPEARANCE: Appearance = {
  theme: "system",
  messageSize: 17,
  colorScheme: DEFAULT_COLOR_SCHEME,
  wallpaper: DEFAULT_CHAT_WALLPAPER,
  wallpaperDimming: DEFAULT_WALLPAPER_DIMMING,
};

const THEMES: readonly Appearance["theme"][] = ["light", "dark", "system"];
const SIZES: readonly Appearance["messageSize"][] = [15, 17, 19, 21];

/** Whatever was stored, as a record that every screen can draw with. */
export function parseAppearance(value: unknown): Appearance {
  if (typeof value !== "object" || value === null) return DEFAULT_APPEARANCE;
  const stored = value as Partial<Record<keyof Appearance, unknown>>;
  return {
    theme: THEMES.find((theme) => theme === stored.theme) ?? DEFAULT_APPEARANCE.theme,
    messageSize:
      SIZES.find((size) => size === stored.messageSize) ?? DEFAULT_APPEARANCE.messageSize,
    colorScheme: parseColorScheme(stored.colorScheme),
    wallpaper: parseChatWallpaper(stored.wallpaper),
    wallpaperDimming: parseWallpaperDimming(stored.wallpaperDimming),
  };
}

type AppearanceFiles = Pick<FilesDoor, "documentDirectory" | "readText" | "writeText">;

/** The defaults when nothing was ever saved. */
export async function readAppearance(files: AppearanceFiles): Promise<Appearance> {
  const path = appearancePath(files);
  let stored: unknown;
  try {
    const text = await files.readText(path);
    if (text === undefined) return DEFAULT_APPEARANCE;
    stored = JSON.parse(text);
  } catch {
    throw new Error("本机外观偏好无法读取，请重新选择。");
  }
  return parseAppearance(stored);
}

export async function writeAppearance(
  files: AppearanceFiles,
  appearance: Appearance,
): Promise<void> {
  await files.writeText(appearancePath(files), JSON.stringify(parseAppearance(appearance)));
}

function appearancePath({ documentDirectory }: AppearanceFiles): string {
  if (!documentDirectory) throw new Error("应用偏好目录不可用。");
  return `${documentDirectory}appearance-v1.json`;
}
