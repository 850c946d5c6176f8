import type { ColorSchemeId } from "../../../core/kernel/appearance";

/** Colours that every colour scheme shares. */
export interface BasePalette {
  readonly background: string;
  readonly surface: string;
  readonly field: string;
  readonly fieldColors: readonly string[];
  readonly incoming: string;
  readonly wallpaper: string;
  readonly danger: string;
  readonly dangerFill: string;
  readonly ambientColors: readonly string[];
  readonly bubbleInFlat: string;
  readonly iconPrimary: string;
  readonly surfaceEdge: string;
  readonly fieldBorder: string;
  readonly iconSecondary: string;
  readonly iconInk: string;
  readonly line: string;
  readonly bubbleOutBorder: string;
  readonly bubbleInBorder: string;
  readonly amberBorder: string;
}

export interface SchemePalette {
  readonly text: string;
  readonly secondary: string;
  readonly accent: string;
  readonly accentText: string;
  readonly onAccent: string;
  readonly accentSoft: string;
  readonly accentTint: string;
  readonly outgoing: string;
  readonly outgoingText: string;
  readonly outgoingSecondary: string;
  readonly bubbleOutColors: readonly string[];
  readonly rowUnreadColors: readonly string[];
  readonly amberColors: readonly string[];
}

export const basePalettes: { readonly light: BasePalette; readonly dark: BasePalette } = {
  light: {
    background: "#eeeae7",
    surface: "#f9f9f9",
    field: "#eeeae7",
    fieldColors: ["#ebe4de", "#f4f0eb"],
    incoming: "#eeebe9",
    wallpaper: "#f9f9f9",
    danger: "#c4302e",
    dangerFill: "#df4b49",
    ambientColors: ["#fcf7f2", "#f7f3ee", "#f3ede7", "#f7efe8"],
    bubbleInFlat: "#f7f2ed",
    iconPrimary: "#161616",
    surfaceEdge: "#f9f9f9",
    fieldBorder: "#e4d9d2",
    iconSecondary: "#646464",
    iconInk: "#955326",
    line: "#e5dfda",
    bubbleOutBorder: "#ffe3c678",
    bubbleInBorder: "#9553261c",
    amberBorder: "#ffe4c88c",
  },
  dark: {
    background: "#000000",
    surface: "#000000",
    field: "#171717",
    fieldColors: ["#1b1817e6", "#121111f0"],
    incoming: "#1d1d1d",
    wallpaper: "#000000",
    danger: "#ff8580",
    dangerFill: "#df4b49",
    ambientColors: ["#180f0a", "#080605", "#030303", "#0b0603"],
    bubbleInFlat: "#201c1a",
    iconPrimary: "#f9f9f9",
    surfaceEdge: "#000000",
    fieldBorder: "#33312f",
    iconSecondary: "#a7a7a7",
    iconInk: "#F88A3F",
    line: "#292929",
    bubbleOutBorder: "#ffe3c678",
    bubbleInBorder: "#ffebda1f",
    amberBorder: "#ffe4c88c",
  },
};

export const schemePalettes: Readonly<
  Record<ColorSchemeId, { readonly light: SchemePalette; readonly dark: SchemePalette }>
> = {
  "sunset-orange": {
    light: {
      text: "#161616",
      secondary: "#646464",
      accent: "#F88A3F",
      accentText: "#955326",
      onAccent: "#000000",
      accentSoft: "#fde6d4",
      accentTint: "rgba(248,138,63,0.10)",
      outgoing: "#F88A3F",
      outgoingText: "#000000",
      outgoingSecondary: "#4a2913",
      bubbleOutColors: ["#ffb373", "#f88a3f", "#d9651b"],
      rowUnreadColors: ["#f88a3f21", "#f88a3f0d", "#f88a3f03"],
      amberColors: ["#ff9c57", "#f58435", "#ec7626"],
    },
    dark: {
      text: "#f9f9f9",
      secondary: "#a7a7a7",
      accent: "#F88A3F",
      accentText: "#F88A3F",
      onAccent: "#000000",
      accentSoft: "#522b10",
      accentTint: "rgba(248,138,63,0.14)",
      outgoing: "#F88A3F",
      outgoingText: "#000000",
      outgoingSecondary: "#4a2913",
      bubbleOutColors: ["#ffb373", "#f88a3f", "#d9651b"],
      rowUnreadColors: ["#f88a3f29", "#f88a3f0f", "#f88a3f04"],
      amberColors: ["#ff9c57", "#f58435", "#ec7626"],
    },
  },
  "corvane-ocean": {
    light: {
      text: "#131a22",
      secondary: "#5c6c7d",
      accent: "#2e8be8",
      accentText: "#1a63b0",
      onAccent: "#ffffff",
      accentSoft: "#e4f1ff",
      accentTint: "rgba(46,139,232,0.12)",
      outgoing: "#2e8be8",
      outgoingText: "#ffffff",
      outgoingSecondary: "#dceeff",
      bubbleOutColors: ["#5bb0ff", "#2e8be8", "#1a6ec4"],
      rowUnreadColors: ["#2e8be821", "#2e8be80d", "#2e8be803"],
      amberColors: ["#5bb0ff", "#2e8be8", "#1a6ec4"],
    },
    dark: {
      text: "#f3f8fd",
      secondary: "#95a9bf",
      accent: "#4aa8ff",
      accentText: "#62b4ff",
      onAccent: "#041220",
      accentSoft: "#12263d",
      accentTint: "rgba(74,168,255,0.16)",
      outgoing: "#2b7cd4",
      outgoingText: "#ffffff",
      outgoingSecondary: "#cfe6ff",
      bubbleOutColors: ["#4b9bf0", "#2b7cd4", "#1a5ea9"],
      rowUnreadColors: ["#4aa8ff2b", "#4aa8ff10", "#4aa8ff04"],
      amberColors: ["#62b6ff", "#3490ee", "#1c6ec7"],
    },
  },
  "velmar-mint": {
    light: {
      text: "#121e19",
      secondary: "#596f66",
      accent: "#22a876",
      accentText: "#147451",
      onAccent: "#ffffff",
      accentSoft: "#e2f7ee",
      accentTint: "rgba(34,168,118,0.12)",
      outgoing: "#22a876",
      outgoingText: "#ffffff",
      outgoingSecondary: "#d7faeb",
      bubbleOutColors: ["#43ca95", "#22a876", "#15875c"],
      rowUnreadColors: ["#22a87621", "#22a8760d", "#22a87603"],
      amberColors: ["#43ca95", "#22a876", "#15875c"],
    },
    dark: {
      text: "#f0faf6",
      secondary: "#92b2a4",
      accent: "#39c992",
      accentText: "#4cd6a1",
      onAccent: "#041a11",
      accentSoft: "#0f2b20",
      accentTint: "rgba(57,201,146,0.16)",
      outgoing: "#209168",
      outgoingText: "#ffffff",
      outgoingSecondary: "#caf7e5",
      bubbleOutColors: ["#32b383", "#209168", "#146e4d"],
      rowUnreadColors: ["#39c9922b", "#39c99210", "#39c99204"],
      amberColors: ["#4fd6a2", "#2bb480", "#198b60"],
    },
  },
  "aurora-violet": {
    light: {
      text: "#171522",
      secondary: "#65607a",
      accent: "#7662ea",
      accentText: "#5440c4",
      onAccent: "#ffffff",
      accentSoft: "#eeeafd",
      accentTint: "rgba(118,98,234,0.12)",
      outgoing: "#7662ea",
      outgoingText: "#ffffff",
      outgoingSecondary: "#e8e3ff",
      bubbleOutColors: ["#9a88fa", "#7662ea", "#5b46cf"],
      rowUnreadColors: ["#7662ea21", "#7662ea0d", "#7662ea03"],
      amberColors: ["#9a88fa", "#7662ea", "#5b46cf"],
    },
    dark: {
      text: "#f6f4fd",
      secondary: "#a39dbb",
      accent: "#9b8bff",
      accentText: "#ac9eff",
      onAccent: "#110b26",
      accentSoft: "#221a40",
      accentTint: "rgba(155,139,255,0.17)",
      outgoing: "#6d56de",
      outgoingText: "#ffffff",
      outgoingSecondary: "#e5dfff",
      bubbleOutColors: ["#8b76f5", "#6d56de", "#523cbc"],
      rowUnreadColors: ["#9b8bff2e", "#9b8bff12", "#9b8bff04"],
      amberColors: ["#ad9eff", "#846ff2", "#654fd6"],
    },
  },
  "coral-sakura": {
    light: {
      text: "#211418",
      secondary: "#7a5e66",
      accent: "#e85b7d",
      accentText: "#ad3152",
      onAccent: "#ffffff",
      accentSoft: "#fdecf1",
      accentTint: "rgba(232,91,125,0.12)",
      outgoing: "#e85b7d",
      outgoingText: "#ffffff",
      outgoingSecondary: "#ffe3eb",
      bubbleOutColors: ["#fa82a0", "#e85b7d", "#cc3e61"],
      rowUnreadColors: ["#e85b7d21", "#e85b7d0d", "#e85b7d03"],
      amberColors: ["#fa82a0", "#e85b7d", "#cc3e61"],
    },
    dark: {
      text: "#fcf3f5",
      secondary: "#b89aa3",
      accent: "#ff7a9c",
      accentText: "#ff8da9",
      onAccent: "#240710",
      accentSoft: "#361722",
      accentTint: "rgba(255,122,156,0.16)",
      outgoing: "#c23e60",
      outgoingText: "#ffffff",
      outgoingSecondary: "#ffd9e3",
      bubbleOutColors: ["#e2587b", "#c23e60", "#9e2a49"],
      rowUnreadColors: ["#ff7a9c2b", "#ff7a9c10", "#ff7a9c04"],
      amberColors: ["#ff8fab", "#e85b7d", "#c63b5e"],
    },
  },
  "graphite-mono": {
    light: {
      text: "#14171a",
      secondary: "#606872",
      accent: "#2d333b",
      accentText: "#2d333b",
      onAccent: "#ffffff",
      accentSoft: "#e5e8ed",
      accentTint: "rgba(45,51,59,0.10)",
      outgoing: "#2d333b",
      outgoingText: "#ffffff",
      outgoingSecondary: "#cdd4dc",
      bubbleOutColors: ["#4b5563", "#2d333b", "#1b2027"],
      rowUnreadColors: ["#2d333b1c", "#2d333b0a", "#2d333b02"],
      amberColors: ["#4b5563", "#2d333b", "#1b2027"],
    },
    dark: {
      text: "#f4f6f8",
      secondary: "#9da6b1",
      accent: "#d6dde6",
      accentText: "#e4eaf2",
      onAccent: "#0f1216",
      accentSoft: "#23272e",
      accentTint: "rgba(214,221,230,0.14)",
      outgoing: "#373f4a",
      outgoingText: "#f5f7fa",
      outgoingSecondary: "#b5c0cc",
      bubbleOutColors: ["#4c5562", "#373f4a", "#262c34"],
      rowUnreadColors: ["#d6dde624", "#d6dde60d", "#d6dde603"],
      amberColors: ["#e8eef6", "#c6cfd9", "#a6b2c0"],
    },
  },
};
