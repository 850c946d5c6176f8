import sharp, { type Sharp } from "sharp";
import {
  MAX_PRIVATE_GIF_FRAMES,
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_IMAGE_PIXELS,
} from "../../core/index";

const MAX_INPUT_PIXELS = 120_000_000;
const MAX_IMAGE_SIDE = 8192;
const MAX_GIF_SIDE = 2048;
const SMALL_SIDE = 320;
const STILL_FORMATS: ReadonlySet<string | undefined> = new Set(["jpeg", "png", "webp"]);

export interface Rendition {
  contentType: "image/webp";
  byteLength: number;
  width: number;
  height: number;
}

interface MadeRendition {
  bytes: Uint8Array;
  facts: Rendition;
}

/** The picture is not what it says, or can't be read. */
export class UnreadableMedia extends Error {}

/** Both stored forms of a still picture, turned upright. */
export async function imageRenditions(
  bytes: Uint8Array,
): Promise<{ full: MadeRendition; thumbnail: MadeRendition }> {
  return readable(async () => {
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
    let full = await webp(picture, 90);
    if (full.facts.byteLength > MAX_PRIVATE_IMAGE_BYTES) full = await webp(picture, 60);
    return { full, thumbnail: await webp(small(open(bytes)), 80) };
  });
}

/** Facts about an animation, and its first frame as a small still. */
export async function gifRendition(bytes: Uint8Array): Promise<{
  facts: { width: number; height: number; frameCount: number };
  preview: MadeRendition;
}> {
  return readable(async () => {
    const {
      format,
      pages = 1,
      width = 0,
      pageHeight = 0,
    } = await sharp(bytes, {
      animated: true,
      limitInputPixels: MAX_GIF_SIDE * MAX_GIF_SIDE * MAX_PRIVATE_GIF_FRAMES,
    }).metadata();
    const fits = Math.max(width, pageHeight) <= MAX_GIF_SIDE && pages <= MAX_PRIVATE_GIF_FRAMES;
    if (format !== "gif" || pages < 2 || !fits) throw new UnreadableMedia();
    const preview = await webp(small(sharp(bytes)), 80);
    return { facts: { width, height: pageHeight, frameCount: pages }, preview };
  });
}

/** A square JPEG, as small as it must be. */
export async function squareJpeg(
  bytes: Uint8Array,
  side: number,
  maxBytes: number,
): Promise<Buffer> {
  return readable(async () => {
    await stillSize(bytes);
    for (const quality of [85, 70, 50, 30]) {
      const made = await open(bytes)
        .resize(side, side, { fit: "cover" })
        .flatten({ background: "#ffffff" })
        .jpeg({ quality })
        .toBuffer();
      if (made.length <= maxBytes) return made;
    }
    throw new UnreadableMedia();
  });
}

async function stillSize(bytes: Uint8Array): Promise<{ width: number; height: number }> {
  const { format, pages = 1, autoOrient } = await open(bytes).metadata();
  if (!STILL_FORMATS.has(format) || pages > 1) throw new UnreadableMedia();
  return autoOrient;
}

function open(bytes: Uint8Array): Sharp {
  return sharp(bytes, { limitInputPixels: MAX_INPUT_PIXELS }).autoOrient();
}

function small(picture: Sharp): Sharp {
  return picture.resize(SMALL_SIDE, SMALL_SIDE, { fit: "inside", withoutEnlargement: true });
}

async function webp(picture: Sharp, quality: number): Promise<MadeRendition> {
  const { data, info } = await picture.webp({ quality }).toBuffer({ resolveWithObject: true });
  const { width, height, size: byteLength } = info;
  return { bytes: data, facts: { contentType: "image/webp", byteLength, width, height } };
}

async function readable<Result>(make: () => Promise<Result>): Promise<Result> {
  try {
    return await make();
  } catch (error) {
    throw error instanceof UnreadableMedia ? error : new UnreadableMedia(String(error));
  }
}
