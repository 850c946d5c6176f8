import { cleanColor, svgUri } from "./encodeSvg";
import { type GlyphName, glyphs } from "./glyphs";

const CACHE_SIZE = 256;
const sources = new Map<string, string>();

/** The picture address of an icon, built once while it is among the last 256 new ones. */
export function iconSource(
  name: GlyphName,
  size: number,
  color: string,
  selected: boolean,
): string {
  const key = `${name}:${size}:${color}:${selected}`;
  const known = sources.get(key);
  if (known !== undefined) return known;
  const fill = cleanColor(color);
  const paths = glyphs[name][selected ? "fill" : "regular"].replaceAll("currentColor", fill);
  const source = svgUri(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 256 256" fill="${fill}" stroke="none">${paths}</svg>`,
  );
  for (const oldest of sources.keys()) {
    if (sources.size < CACHE_SIZE) break;
    sources.delete(oldest);
  }
  sources.set(key, source);
  return source;
}
