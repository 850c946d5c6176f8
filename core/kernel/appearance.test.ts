/*
 * Feeds stored values of right and wrong kinds to the appearance parsers and checks that each
 * gives a usable choice.
 */
import { describe, expect, it } from "vitest";
import {
  DEFAULT_APPEARANCE,
  parseAppearance,
  parseChatWallpaper,
  parseColorScheme,
  parseWallpaperDimming,
} from "./appearance";

describe("stored appearance choices", () => {
  it.each([
    ["velmar-mint", "velmar-mint"],
    [" velmar-mint", "sunset-orange"],
    ["AURORA-VIOLET", "sunset-orange"],
    [3, "sunset-orange"],
    [null, "sunset-orange"],
  ])("reads the colour scheme %j as %s", (stored, scheme) => {
    expect(parseColorScheme(stored)).toBe(scheme);
  });

  it.each([
    ["velmar-paradise", "velmar-paradise"],
    ["", "solid"],
    [undefined, "solid"],
  ])("reads the wallpaper %j as %s", (stored, wallpaper) => {
    expect(parseChatWallpaper(stored)).toBe(wallpaper);
  });

  // Text and non-finite numbers give the default 40, while finite ones are rounded and then held
  // within 0 to 100. Halves go up: 12.5 + 0.5 is 13, but 12.4 + 0.5 is 12.9 and floors to 12.
  it.each([
    ["70", 40],
    [undefined, 40],
    [Number.NaN, 40],
    [Number.POSITIVE_INFINITY, 40],
    [150, 100],
    [-3, 0],
    [-0.5, 0],
    [12.4, 12],
    [12.5, 13],
  ])("reads the dimming %j as %i percent", (stored, percent) => {
    expect(parseWallpaperDimming(stored)).toBe(percent);
  });

  it("are taken from a record as far as they are known", () => {
    expect(parseAppearance("dark")).toBe(DEFAULT_APPEARANCE);
    // The size "19" is text and matches no number, so it falls back, and the unknown `more` is
    // left out.
    expect(
      parseAppearance({ theme: "auto", messageSize: "19", wallpaperDimming: 40.5, more: 1 }),
    ).toEqual({ ...DEFAULT_APPEARANCE, wallpaperDimming: 41 });
    expect(parseAppearance({ theme: "dark", messageSize: 21, wallpaperDimming: 250 })).toEqual({
      ...DEFAULT_APPEARANCE,
      theme: "dark",
      messageSize: 21,
      wallpaperDimming: 100,
    });
  });
});
