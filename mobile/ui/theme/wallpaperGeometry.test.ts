import { expect, it } from "vitest";
import { wallpaperDimmingAt, wallpaperTileGrid } from "./wallpaperGeometry";

it("covers a view with tiles and keeps a grid that is large enough", () => {
  const grid = { columns: 3, rows: 5 };
  expect(wallpaperTileGrid({ width: 256, height: 256 })).toEqual({ columns: 1, rows: 1 });
  expect(wallpaperTileGrid({ width: 257, height: 256 })).toEqual({ columns: 2, rows: 1 });
  expect(wallpaperTileGrid({ width: 700, height: 1200 }, grid)).toBe(grid);
  expect(wallpaperTileGrid({ width: 800, height: 1200 }, grid)).toEqual({ columns: 4, rows: 5 });
});

it.each([
  [12, 324, 0],
  [-5, 324, 0],
  [162, 324, 50],
  [312, 324, 100],
  [400, 324, 100],
  [13, 20, 100],
])("dims for a touch at %i of %i by %i percent", (x, width, percent) => {
  expect(wallpaperDimmingAt(x, width)).toBe(percent);
});
