import sharp, { type Sharp } from "sharp";
import {
  MAX_PRIVATE_GIF_FRAMES,
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_IMAGE_PIXELS,
} from "../../core/messages/mediaLimits";
import { SerialQueue } from "../../lib/serialQueue";
import { type MadeRendition, SMALL_SIDE, webp } from "./webp";

const MAX_INPUT_PIXELS = 120_000_000;
const MAX_IMAGE_SIDE = 8192;
const MAX_GIF_SIDE = 2048;

/** The picture is not what it says, or can't be read. */
export class UnreadableMedia extends Error {}

/** Both stored forms of a still picture, turned upright. */
export function imageRenditions(
  bytes: Uint8Array,
): Promise<{ full: MadeRendition; thumbnail: MadeRendition }> {
  return readPicture(async () => {
    const { width, height } = await stillSize(bytes);
    const scale = Math.min(
      1,
      MAX_IMAGE_SIDE / Math.max(width, height),
      Math.sqrt(MAX_PRIVATE_IMAGE_PIXELS / (width * height)),
    );
    const picture = open(bytes).resize({
      width: Math.max(1, Math.floor(width * scale)),
      height: Math.max(1, Math.floor(height * scale)),
      fit: "inside",
    });
    let full = await webp(picture, 85, 1);
    if (full.facts.byteLength > MAX_PRIVATE_IMAGE_BYTES) full = await webp(picture, 50, 1);
    return { full, thumbnail: await webp(small(sharp(full.bytes)), 80) };
  });
}

/** Facts about an animation, and its first frame as a small still. */
export function gifRendition(
  bytes: Uint8Array,
): Promise<{ width: number; height: number; frameCount: number; preview: MadeRendition }> {
  return readPicture(async () => {
    if (!startsWith(bytes, "GIF8")) throw new UnreadableMedia("It is no GIF");
    const {
      pages = 1,
      width = 0,
      pageHeight = 0,
    } = await sharp(bytes, {
      animated: true,
      limitInputPixels: MAX_GIF_SIDE * MAX_GIF_SIDE * MAX_PRIVATE_GIF_FRAMES,
    }).metadata();
    const fits = Math.max(width, pageHeight) <= MAX_GIF_SIDE && pages <= MAX_PRIVATE_GIF_FRAMES;
    if (pages < 2 || !fits) throw new UnreadableMedia("It is too large, or does not move");
    const preview = await webp(small(sharp(bytes)), 80);
    return { width, height: pageHeight, frameCount: pages, preview };
  });
}

/** A square JPEG, as small as it must be. */
export function squareJpeg(bytes: Uint8Array, side: number, maxBytes: number): Promise<Buffer> {
  return readPicture(async () => {
    await stillSize(bytes);
    const square = await open(bytes)
      .resize(side, side, { fit: "cover" })
      .flatten({ background: "#ffffff" })
      .png({ compressionLevel: 0 })
      .toBuffer();
    for (const quality of [85, 70, 50, 30]) {
      const made = await sharp(square).jpeg({ quality }).toBuffer();
      if (made.length <= maxBytes) return made;
    }
    throw new UnreadableMedia("It does not get small enough");
  });
}

async function stillSize(bytes: Uint8Array): Promise<{ width: number; height: number }> {
  const isKnown =
    startsWith(bytes, "\xff\xd8\xff") ||
    startsWith(bytes, "\x89PNG") ||
    (startsWith(bytes, "RIFF") && startsWith(bytes.subarray(8), "WEBP"));
  if (!isKnown) throw new UnreadableMedia("It is no JPEG, PNG or WebP");
  const { pages = 1, autoOrient } = await open(bytes).metadata();
  if (pages > 1) throw new UnreadableMedia("It moves");
  return autoOrient;
}

/** The picture library would try every format it knows, down to the least tested. */
function startsWith(bytes: Uint8Array, text: string): boolean {
  return Buffer.from(bytes.subarray(0, text.length)).toString("latin1") === text;
}

function open(bytes: Uint8Array): Sharp {
  return sharp(bytes, { limitInputPixels: MAX_INPUT_PIXELS }).autoOrient();
}

function small(picture: Sharp): Sharp {
  return picture.resize(SMALL_SIDE, SMALL_SIDE, { fit: "inside", withoutEnlargement: true });
}

/** One at a time: a single large picture takes hundreds of megabytes while it is read. */
const pictures = new SerialQueue();

function readPicture<Result>(read: () => Promise<Result>): Promise<Result> {
  return pictures.run(async () => {
    try {
      return await read();
    } catch (error) {
      throw error instanceof UnreadableMedia ? error : new UnreadableMedia(String(error));
    }
  });
}
