/*
 * Turns a named line icon into an SVG data address and remembers it by name, size and colour.
 */
import { cleanColor, svgUri } from "./encodeSvg";

const paths = {
  loader: '<path d="M14.8 3.45a9 9 0 1 0 5.75 5.75"/>',
  sort: '<path d="M8 4v16m-4 -4l4 4l4 -4M16 20v-16m-4 4l4 -4l4 4"/>',
  alphabet: '<path d="M3 15l3.5 -10l3.5 10M4.2 11.6h4.6M14 5h7l-7 10h7M3 20h18"/>',
  share:
    '<path d="M12 15v-12m-4 4l4 -4l4 4M5 12v6a2.5 2.5 0 0 0 2.5 2.5h9a2.5 2.5 0 0 0 2.5 -2.5v-6"/>',
} as const;

export type LineIconName = keyof typeof paths;

const CACHE_SIZE = 64;
const sources = new Map<string, string>();

export function lineIconSource(name: LineIconName, size: number, color: string): string {
  // Everything that varies in the markup must be in the key, or one icon would get another's
  // picture.
  const key = `${name}:${size}:${color}`;
  const known = sources.get(key);
  if (known !== undefined) return known;
  // At 64 entries the whole map is emptied, so the next new icon is stored alone. Addresses
  // already handed out stay valid, being plain strings.
  if (sources.size >= CACHE_SIZE) sources.clear();
  const source = svgUri(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="${cleanColor(color)}" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round">${paths[name]}</svg>`,
  );
  sources.set(key, source);
  return source;
}
