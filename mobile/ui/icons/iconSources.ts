import { cleanColor, svgUri } from "./encodeSvg";
import { type GlyphName, glyphs } from "./glyphs";

const CACHE_SIZE = 256;
const sources = new Map<string, string>();

/** The picture address of a glyph. */
export function iconSource(
  name: GlyphName,
  size: number,
  color: string,
  selected: boolean,
): string {
  return cached(`${name}:${size}:${color}:${selected}`, () => {
    const fill = cleanColor(color);
    const paths = glyphs[name][selected ? "fill" : "regular"].replaceAll("currentColor", fill);
    return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 256 256" fill="${fill}" stroke="none">${paths}</svg>`;
  });
}

/** The picture address of an icon drawn in lines, whose markup lies in a box of 24 points. */
export function lineIconSource(
  lines: string,
  lineWidth: number,
  size: number,
  color: string,
): string {
  return cached(
    `${lines}:${lineWidth}:${size}:${color}`,
    () =>
      `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="${cleanColor(color)}" stroke-width="${lineWidth}" stroke-linecap="round" stroke-linejoin="round">${lines}</svg>`,
  );
}

/** Encodes a picture once while it is among the last 256 new ones. */
function cached(key: string, markup: () => string): string {
  const known = sources.get(key);
  if (known !== undefined) return known;
  const source = svgUri(markup());
  for (const oldest of sources.keys()) {
    if (sources.size < CACHE_SIZE) break;
    sources.delete(oldest);
  }
  sources.set(key, source);
  return source;
}
