import { mkdir } from "node:fs/promises";
import sharp from "sharp";
import { seededRandom } from "../lib/seededRandom";
import {
  type IllustratedWallpaperId,
  type WallpaperColors,
  wallpaperColors,
} from "../mobile/ui/theme/wallpaperColors";
import { wallpaperMotifs } from "./wallpaperMotifs";

/** Draws the pictures in `assets/wallpapers`: a repeating tile and two previews for each wallpaper. */

const FOLDER = "assets/wallpapers";
const TILE = 256;
const PREVIEW = { width: 360, height: 640 };

async function draw(): Promise<void> {
  await mkdir(FOLDER, { recursive: true });
  for (const id of Object.keys(wallpaperColors) as IllustratedWallpaperId[]) {
    const pattern = scatter(wallpaperMotifs(id), id.length);
    const tile = svg(TILE, TILE, `<g fill="#fff">${pattern}</g>`);
    await sharp(tile, { density: 144 })
      .webp({ quality: 60, alphaQuality: 80 })
      .toFile(`${FOLDER}/${id}-tile.webp`);
    for (const mode of ["light", "dark"] as const) {
      await sharp(preview(pattern, wallpaperColors[id][mode]))
        .jpeg({ quality: 82, mozjpeg: true })
        .toFile(`${FOLDER}/${id}-${mode}.jpg`);
    }
  }
}

/** Every motif with room around it, then dots between them; what leaves the tile on one side enters on the other. */
function scatter(motifs: readonly string[], seed: number): string {
  const random = seededRandom(seed);
  const placed: { x: number; y: number; size: number }[] = [];
  const distance = (a: number, b: number) => Math.min(Math.abs(a - b), TILE - Math.abs(a - b));
  const fits = (x: number, y: number, size: number) =>
    placed.every(
      (other) =>
        Math.hypot(distance(x, other.x), distance(y, other.y)) > (size + other.size) * 0.56,
    );
  let drawn = "";
  for (let step = 0; step < 4000; step += 1) {
    const outline = motifs[placed.length];
    const size = outline ? 42 + random(14) : 14;
    const [x, y, turn] = [random(TILE), random(TILE), random(50) - 25];
    if (!fits(x, y, size)) continue;
    placed.push({ x, y, size });
    const shape = outline
      ? `<path transform="rotate(${turn}) scale(${size / 256}) translate(-128 -128)" d="${outline}"/>`
      : `<circle r="${1 + random(9) / 10}"/>`;
    for (const dx of [-TILE, 0, TILE]) {
      for (const dy of [-TILE, 0, TILE]) {
        drawn += `<g transform="translate(${x + dx} ${y + dy})">${shape}</g>`;
      }
    }
  }
  return drawn;
}

function preview(pattern: string, { base, ink, opacity }: WallpaperColors): Buffer {
  const { width, height } = PREVIEW;
  const [a, b, c, d] = ink.length === 4 ? ink : [ink[0], ink[0], ink[0], ink[0]];
  return svg(
    width,
    height,
    `<defs>
      <pattern id="tile" width="${TILE}" height="${TILE}" patternUnits="userSpaceOnUse">
        <g fill="#fff">${pattern}</g>
      </pattern>
      <mask id="pattern"><rect width="100%" height="100%" fill="url(#tile)"/></mask>
    </defs>
    ${ground("base", base)}
    <g mask="url(#pattern)" opacity="${opacity}">${ground("ink", [a, b, c, d])}</g>`,
  );
}

/** The same three gradients that the app lays under a chat. */
function ground(name: string, [a, b, c, d]: readonly (string | undefined)[]): string {
  const glow = (id: string, y: number, color: string | undefined) =>
    `<radialGradient id="${name}-${id}" cx="0" cy="${y}" r="1.4142">
      <stop offset="0" stop-color="${color}"/>
      <stop offset="0.7" stop-color="${color}" stop-opacity="0"/>
    </radialGradient>`;
  const fill = (id: string) => `<rect width="100%" height="100%" fill="url(#${name}-${id})"/>`;
  return `<defs>
      ${glow("top", 0, a)}${glow("bottom", 1, b)}
      <linearGradient id="${name}-fall" x2="0" y2="1">
        <stop offset="0" stop-color="${c}"/><stop offset="1" stop-color="${d}"/>
      </linearGradient>
    </defs>${fill("fall")}${fill("bottom")}${fill("top")}`;
}

function svg(width: number, height: number, content: string): Buffer {
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`,
  );
}

void draw();
