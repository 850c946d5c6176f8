import { mkdir } from "node:fs/promises";
import sharp from "sharp";
import { type Mood, moods } from "./wobo/moods";

/** Draws the animated stickers in `assets/stickers`: all of them, or those named after the command. */

const FOLDER = "assets/stickers";
const SIDE = 320;
const PIXELS = SIDE * SIDE;
/** GIF has no half-transparent edges; a white rim keeps the figure clean on any ground. */
const RIM = 5;
/** More of them double the files and can't be told apart. */
const COLORS = 32;

async function draw(wanted: readonly string[]): Promise<void> {
  await mkdir(FOLDER, { recursive: true });
  for (const [id, mood] of Object.entries(moods)) {
    if (wanted.length > 0 && !wanted.includes(id)) continue;
    const { size } = await animate(mood, `${FOLDER}/${id}.gif`);
    console.log(`${id}: ${Math.ceil(size / 1024)} KB`);
  }
}

async function animate({ frames, delayMs, draw: drawAt }: Mood, path: string) {
  const pictures: Buffer[] = [];
  for (let index = 0; index < frames; index += 1) {
    pictures.push(await solidPicture(drawAt(index / frames)));
  }
  const size = { width: SIDE, height: SIDE * frames, pageHeight: SIDE };
  return sharp(withFewColors(Buffer.concat(pictures)), { raw: { ...size, channels: 4 } })
    .gif({ dither: 0, effort: 10, loop: 0, delay: Array(frames).fill(delayMs) })
    .toFile(path);
}

/** As pixels that are either there or not, with the rim around them. */
async function solidPicture(content: string): Promise<Buffer> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 240" width="${SIDE}" height="${SIDE}">
    <g fill="none" stroke-linecap="round" stroke-linejoin="round">${content}</g></svg>`;
  const drawn = sharp(Buffer.from(svg)).ensureAlpha();
  const pixels = await drawn.clone().flatten({ background: "#fff" }).ensureAlpha().raw().toBuffer();
  const alpha = await drawn.clone().extractChannel(3).toColourspace("b-w").png().toBuffer();
  const spread = await sharp(alpha)
    .blur(RIM / 2)
    .toColourspace("b-w")
    .raw()
    .toBuffer();
  for (let pixel = 0; pixel < PIXELS; pixel += 1) {
    const isSolid = (spread[pixel] ?? 0) > 6;
    const [x, y] = [pixel % SIDE, Math.floor(pixel / SIDE)];
    if (isSolid && Math.min(x, y, SIDE - 1 - x, SIDE - 1 - y) === 0) {
      throw new Error(`Something is cut off at ${x}, ${y}`);
    }
    pixels[pixel * 4 + 3] = isSolid ? 255 : 0;
  }
  return pixels;
}

/** Gives every pixel the nearest of a few colours: those that cover much and differ from each other. */
function withFewColors(pixels: Buffer): Buffer {
  const areas = new Map<number, number>();
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3])
      areas.set(pixels.readUIntBE(at, 3), (areas.get(pixels.readUIntBE(at, 3)) ?? 0) + 1);
  }
  const chosen: number[] = [];
  const nearest = new Map([...areas.keys()].map((color) => [color, { color, distance: 1e6 }]));
  while (chosen.length < COLORS) {
    const [next] = [...areas].reduce(
      (best, [color, area]) => {
        const worth = (nearest.get(color)?.distance ?? 0) * Math.sqrt(area);
        return worth > best[1] ? [color, worth] : best;
      },
      [0, -1],
    );
    chosen.push(next);
    for (const [color, match] of nearest) {
      const distance = difference(color, next);
      if (distance < match.distance) nearest.set(color, { color: next, distance });
    }
  }
  for (let at = 0; at < pixels.length; at += 4) {
    const match = nearest.get(pixels.readUIntBE(at, 3));
    if (match) pixels.writeUIntBE(match.color, at, 3);
  }
  return pixels;
}

function difference(a: number, b: number): number {
  return [16, 8, 0].reduce(
    (sum, shift) => sum + Math.abs(((a >> shift) & 255) - ((b >> shift) & 255)),
    0,
  );
}

void draw(process.argv.slice(2));
