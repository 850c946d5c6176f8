import type { MobileTheme } from "./theme";

export type GlassTone =
  | "glass"
  | "ambient"
  | "bar"
  | "row-unread"
  | "bubble-in"
  | "card"
  | "field"
  | "bubble-out"
  | "badge";

export interface GlassLook {
  readonly tone: GlassTone;
  /** Accent-coloured. */
  readonly amber: boolean;
  /** With `amber`: the even fill of wide controls. */
  readonly wide: boolean;
  /** A faint sheen and an outline in place of a body. */
  readonly outlineOnly: boolean;
  readonly liquid: boolean;
}

export interface GlassLayer {
  readonly fill?: string;
  readonly colors?: readonly string[];
  readonly stops?: readonly number[];
  readonly from?: readonly [number, number];
  readonly to?: readonly [number, number];
  readonly border?: string;
}

const TILTED = { from: [0.15, 0], to: [0.85, 1] } as const;
const pick = (theme: MobileTheme, dark: string, light: string) => (theme.dark ? dark : light);

/** The layers of a glass surface from back to front; none where reduced transparency leaves it out. */
export function glassLayers(
  theme: MobileTheme,
  look: GlassLook,
  reduced: boolean,
): readonly GlassLayer[] {
  if (look.tone === "glass") return plainGlass(theme, look, reduced);
  if (reduced) return look.tone === "row-unread" ? [{ fill: theme.accentSoft }] : [];
  switch (look.tone) {
    case "ambient":
      return [
        { colors: theme.ambientColors, stops: [0, 0.32, 0.72, 1], from: [0.72, 0], to: [0.28, 1] },
      ];
    case "bar":
      return [{ fill: pick(theme, "#120e0ce6", "#faf6f2eb") }];
    case "row-unread":
      return [{ colors: theme.rowUnreadColors, stops: [0, 0.62, 1], from: [0, 0.5], to: [1, 0.5] }];
    case "bubble-in":
      return [{ fill: theme.bubbleInFlat, border: theme.bubbleInBorder }];
    case "card":
      return [
        {
          colors: theme.dark ? ["#1e1a19eb", "#121010f2"] : ["#fffffff2", "#faf6f2eb"],
          ...TILTED,
          border: pick(theme, "#ffebda1f", "#ffffffeb"),
        },
      ];
    case "field":
      return [{ colors: theme.fieldColors, ...TILTED, border: theme.fieldBorder }];
    case "bubble-out":
      return [
        {
          colors: theme.bubbleOutColors,
          stops: [0, 0.5, 1],
          from: [0.18, 0],
          to: [0.82, 1],
          border: theme.bubbleOutBorder,
        },
      ];
    case "badge":
      return [badge(theme, look.amber)];
  }
}

function badge(theme: MobileTheme, amber: boolean): GlassLayer {
  if (amber) return { colors: theme.amberColors, ...TILTED, border: theme.amberBorder };
  return {
    colors: theme.dark ? ["#2c2521", "#1c1816"] : ["#ffffff", "#f3ede7"],
    ...TILTED,
    border: pick(theme, "#ffead829", theme.bubbleInBorder),
  };
}

function plainGlass(
  theme: MobileTheme,
  { amber, wide, liquid, outlineOnly }: GlassLook,
  reduced: boolean,
): readonly GlassLayer[] {
  if (amber && (wide || liquid)) {
    if (reduced) return [];
    return [{ colors: theme.amberColors, stops: [0, 0.55, 1], border: theme.amberBorder }];
  }
  const border = glassBorder(theme, amber, outlineOnly);
  if (reduced) return outlineOnly ? [{ border }] : [{ fill: amber ? theme.accent : theme.surface }];
  if (liquid) return liquidGlass(theme, outlineOnly);
  const colors = outlineOnly ? sheen(theme) : amber ? theme.amberColors : body(theme);
  return [{ colors, from: [0.12, 0], to: [0.88, 1], border }];
}

function glassBorder(theme: MobileTheme, amber: boolean, outlineOnly: boolean): string {
  if (outlineOnly) return pick(theme, "#ffe8d452", theme.bubbleInBorder);
  return amber ? theme.amberBorder : pick(theme, "#ffe8d438", "#fffffff2");
}

const body = (theme: MobileTheme) =>
  theme.dark ? ["#342c27c8", "#171413d4", "#261e19cc"] : ["#ffffffeb", "#f8f3eed9", "#fffcf9e6"];

const sheen = (theme: MobileTheme) =>
  theme.dark ? ["#fff2e622", "#ffffff06", `${theme.iconInk}14`] : ["#ffffffc9", "#f5eee866"];

function liquidGlass(theme: MobileTheme, outlineOnly: boolean): readonly GlassLayer[] {
  const outline = theme.dark
    ? ["rgba(38,34,32,0.72)", "rgba(22,20,19,0.78)"]
    : ["rgba(255,255,255,0.88)", "rgba(248,244,240,0.82)"];
  const full = theme.dark
    ? ["rgba(42,38,36,0.86)", "rgba(24,22,21,0.90)"]
    : ["rgba(255,255,255,0.92)", "rgba(248,245,241,0.86)"];
  const highlight = pick(theme, "rgba(255,255,255,0.11)", "rgba(255,255,255,0.62)");
  return [
    { colors: outlineOnly ? outline : full },
    { colors: [highlight, "rgba(255,255,255,0.00)"], stops: [0, 0.48] },
    { border: pick(theme, "rgba(255,244,234,0.16)", "rgba(28,22,18,0.10)") },
  ];
}
