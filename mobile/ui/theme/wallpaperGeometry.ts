export const WALLPAPER_TILE_SIZE = 256;

export interface TileGrid {
  readonly columns: number;
  readonly rows: number;
}

/** The tiles that cover a view. A grid that still does is kept, so that nothing is drawn anew. */
export function wallpaperTileGrid(
  size: { readonly width: number; readonly height: number },
  previous?: TileGrid,
): TileGrid {
  const columns = Math.ceil(size.width / WALLPAPER_TILE_SIZE);
  const rows = Math.ceil(size.height / WALLPAPER_TILE_SIZE);
  const covers = previous && previous.columns >= columns && previous.rows >= rows;
  return covers ? previous : { columns, rows };
}

/** The dimming, in percent, that a touch at `x` in a slider of that width means. */
export function wallpaperDimmingAt(x: number, width: number): number {
  "worklet";
  const fraction = (x - 12) / Math.max(1, width - 24);
  return Math.floor(100 * Math.min(1, Math.max(0, fraction)) + 0.5);
}

/** Three layers, the first on top: a glow from two corners over a fall from top to bottom. */
export const wallpaperGradient = ([a, b, c, d]: readonly string[]): string =>
  [
    `radial-gradient(ellipse at top left, ${a} 0%, transparent 70%)`,
    `radial-gradient(ellipse at bottom left, ${b} 0%, transparent 70%)`,
    `linear-gradient(to bottom, ${c}, ${d})`,
  ].join(", ");
