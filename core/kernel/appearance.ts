/** How the app looks on one device: what a person can choose, where it begins, and how a stored choice is read. */
export interface Appearance {
  readonly theme: AppearanceTheme;
  /** Points. */
  readonly messageSize: MessageSize;
  readonly colorScheme: ColorSchemeId;
  readonly wallpaper: ChatWallpaperId;
  /** How much black lies over the wallpaper: a whole percentage. */
  readonly wallpaperDimming: number;
}

/**
 * `as const` keeps each id a literal type, from which `AppearanceTheme` is derived; without it the
 * type would widen to string.
 */
export const APPEARANCE_THEMES = [
  { id: "system", title: "跟随系统" },
  { id: "light", title: "浅色" },
  { id: "dark", title: "深色" },
] as const;

/**
 * A stored size must equal one of these exactly; 18 is not moved to a neighbour but becomes the
 * default 17.
 */
export const MESSAGE_SIZES = [15, 17, 19, 21] as const;

/**
 * The ids are what a stored choice is matched against, so renaming one sends everyone who had
 * chosen it back to the default. Each swatch runs from its lightest to its darkest colour.
 */
export const COLOR_SCHEMES = [
  {
    id: "sunset-orange",
    title: "栎聊暖橙",
    enTitle: "Sunset Orange",
    swatch: ["#ffa560", "#f88a3f", "#e37328"],
    onSwatch: "#000000",
  },
  {
    id: "corvane-ocean",
    title: "经典海蓝",
    enTitle: "Ocean Blue",
    swatch: ["#5bb0ff", "#2e8be8", "#1a6ec4"],
    onSwatch: "#ffffff",
  },
  {
    id: "velmar-mint",
    title: "汐湾青绿",
    enTitle: "Velmar Mint",
    swatch: ["#43ca95", "#22a876", "#15875c"],
    onSwatch: "#ffffff",
  },
  {
    id: "aurora-violet",
    title: "极光靛紫",
    enTitle: "Aurora Violet",
    swatch: ["#9a88fa", "#7662ea", "#5b46cf"],
    onSwatch: "#ffffff",
  },
  {
    id: "coral-sakura",
    title: "珊瑚绯粉",
    enTitle: "Coral Sakura",
    swatch: ["#fa82a0", "#e85b7d", "#cc3e61"],
    onSwatch: "#ffffff",
  },
  {
    id: "graphite-mono",
    title: "极简雾灰",
    enTitle: "Graphite Mono",
    swatch: ["#4b5563", "#2d333b", "#1b2027"],
    onSwatch: "#ffffff",
  },
] as const;

export const CHAT_WALLPAPERS = [
  { id: "solid", title: "纯净留白", enTitle: "Minimal" },
  { id: "velmar-paradise", title: "栎聊汐湾", enTitle: "Velmar Paradise" },
  { id: "cosmos-odyssey", title: "星际漫游", enTitle: "Cosmos Odyssey" },
  { id: "botanical-garden", title: "森栎秘境", enTitle: "Forest Mist" },
  { id: "cat-cafe", title: "治愈喵屋", enTitle: "Cat Café" },
  { id: "ocean-voyage", title: "蔚蓝潜海", enTitle: "Ocean Voyage" },
  { id: "minimal-magic", title: "星夜秘境", enTitle: "Starlight Magic" },
] as const;

/**
 * These unions follow the tables above, so a new row there is allowed here without a second edit.
 */
export type AppearanceTheme = (typeof APPEARANCE_THEMES)[number]["id"];
export type MessageSize = (typeof MESSAGE_SIZES)[number];
export type ColorSchemeId = (typeof COLOR_SCHEMES)[number]["id"];
export type ChatWallpaperId = (typeof CHAT_WALLPAPERS)[number]["id"];

/**
 * Taken from the table once at load, in its order, for the parsers below to search.
 */
export const COLOR_SCHEME_IDS: readonly ColorSchemeId[] = COLOR_SCHEMES.map(({ id }) => id);
export const CHAT_WALLPAPER_IDS: readonly ChatWallpaperId[] = CHAT_WALLPAPERS.map(({ id }) => id);

export const DEFAULT_COLOR_SCHEME: ColorSchemeId = "sunset-orange";
export const DEFAULT_CHAT_WALLPAPER: ChatWallpaperId = "solid";
export const DEFAULT_WALLPAPER_DIMMING = 40;

/**
 * `parseAppearance` hands out this very object for a value that is no record, so it is shared and
 * must not be changed in place.
 */
export const DEFAULT_APPEARANCE: Appearance = {
  theme: "system",
  messageSize: 17,
  colorScheme: DEFAULT_COLOR_SCHEME,
  wallpaper: DEFAULT_CHAT_WALLPAPER,
  wallpaperDimming: DEFAULT_WALLPAPER_DIMMING,
};

/** Whatever was stored, as a record that every screen can draw with. */
export function parseAppearance(value: unknown): Appearance {
  // An array gets past this check, but it has none of the fields, so each one falls back by
  // itself.
  if (typeof value !== "object" || value === null) return DEFAULT_APPEARANCE;
  // The cast only names the fields; their values stay unknown until checked one by one.
  const stored = value as Partial<Record<keyof Appearance, unknown>>;
  // Each field falls back alone, so one bad value does not cost the other choices. Properties not
  // named here are dropped.
  return {
    theme: APPEARANCE_THEMES.find(({ id }) => id === stored.theme)?.id ?? DEFAULT_APPEARANCE.theme,
    messageSize:
      MESSAGE_SIZES.find((size) => size === stored.messageSize) ?? DEFAULT_APPEARANCE.messageSize,
    colorScheme: parseColorScheme(stored.colorScheme),
    wallpaper: parseChatWallpaper(stored.wallpaper),
    wallpaperDimming: parseWallpaperDimming(stored.wallpaperDimming),
  };
}

/**
 * The match is exact: a leading space or other capitals give the default.
 */
export function parseColorScheme(value: unknown): ColorSchemeId {
  return COLOR_SCHEME_IDS.find((id) => id === value) ?? DEFAULT_COLOR_SCHEME;
}

export function parseChatWallpaper(value: unknown): ChatWallpaperId {
  return CHAT_WALLPAPER_IDS.find((id) => id === value) ?? DEFAULT_CHAT_WALLPAPER;
}

/** A whole percentage. */
export function parseWallpaperDimming(value: unknown): number {
  // Infinity is treated as unreadable and gives 40, not the upper limit of 100.
  if (typeof value !== "number" || !Number.isFinite(value)) return DEFAULT_WALLPAPER_DIMMING;
  // Rounds halves up, then clamps: 40.5 becomes 41, 250 becomes 100 and -3 becomes 0.
  return Math.min(100, Math.max(0, Math.floor(value + 0.5)));
}
