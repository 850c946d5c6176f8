import { expect, it } from "vitest";
import type { ColorSchemeId } from "../../../core/kernel/appearance";
import { darkTheme, iconColor, lightTheme, resolveMobileTheme } from "./theme";

it("falls back to the default scheme for an unknown one and keeps the wallpaper", () => {
  const theme = resolveMobileTheme(true, "toString" as ColorSchemeId, "cat-cafe");
  expect(theme).toEqual({ ...darkTheme, wallpaperId: "cat-cafe" });
  expect(resolveMobileTheme(false)).toEqual(lightTheme);
});

it("draws icons in neutral colours unless another colour is asked for", () => {
  const theme = resolveMobileTheme(false, "corvane-ocean");
  const asked = ["#131a22", "#5c6c7d", "#1a63b0", "#ffffff", "#131A22"];
  expect(asked.map((color) => iconColor(theme, color))).toEqual([
    "#161616",
    "#646464",
    "#955326",
    "#ffffff",
    "#131A22",
  ]);
});
