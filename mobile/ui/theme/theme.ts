import {
  type ChatWallpaperId,
  type ColorSchemeId,
  DEFAULT_CHAT_WALLPAPER,
  DEFAULT_COLOR_SCHEME,
} from "../../../core/kernel/appearance";
import { type BasePalette, basePalettes, type SchemePalette, schemePalettes } from "./palettes";

/** Every colour a screen draws with. */
export interface MobileTheme extends BasePalette, SchemePalette {
  readonly dark: boolean;
  readonly wallpaperId: ChatWallpaperId;
  /** The border of selected things; the same in every scheme. */
  readonly accentLine: string;
  /** The quote bar in an outgoing bubble; the same in every scheme. */
  readonly outgoingQuoteLine: string;
}

export function resolveMobileTheme(
  dark: boolean,
  colorScheme: ColorSchemeId = DEFAULT_COLOR_SCHEME,
  wallpaperId: ChatWallpaperId = DEFAULT_CHAT_WALLPAPER,
): MobileTheme {
  const mode = dark ? "dark" : "light";
  const scheme = Object.hasOwn(schemePalettes, colorScheme) ? colorScheme : DEFAULT_COLOR_SCHEME;
  return {
    dark,
    wallpaperId,
    accentLine: "#F88A3F",
    outgoingQuoteLine: "#000000",
    ...basePalettes[mode],
    ...schemePalettes[scheme][mode],
  };
}

export const lightTheme = resolveMobileTheme(false);
export const darkTheme = resolveMobileTheme(true);

/** Icons keep neutral colours under every scheme; one that must follow the scheme says so itself. */
export function iconColor(theme: MobileTheme, color: string): string {
  if (color === theme.text) return theme.iconPrimary;
  if (color === theme.secondary) return theme.iconSecondary;
  if (color === theme.accentText) return theme.iconInk;
  return color;
}
