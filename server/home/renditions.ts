import sharp, { type Sharp } from "sharp";
import {
  MAX_PRIVATE_GIF_FRAMES,
  MAX_PRIVATE_IMAGE_BYTES,
  MAX_PRIVATE_IMAGE_PIXELS,
} from "../../core/messages/mediaLimits";
import { SMALL_SIDE, webp } from "./webp";

const MAX_INPUT_PIXELS = 120_000_000;
const MAX_IMAGE_SIDE = 8192;
const MAX_GIF_SIDE = 2048;

const PROFILE_PHOTO = { side: 512, maxBytes: 393_216 };
const FOLDER_ICON = { side: 160, maxBytes: 65_536 };

/** Both stored forms of a still picture, turned upright. */
export async function imageRenditions(bytes: Uint8Array) {
  const source = withoutComments(bytes);
  const { width, height } = await stillSize(source);
  const scale = Math.min(
    1,
    MAX_IMAGE_SIDE / Math.max(width, height),
    Math.sqrt(MAX_PRIVATE_IMAGE_PIXELS / (width * height)),
  );
  const picture = open(source).resize({
    width: Math.max(1, Math.floor(width * scale)),
    height: Math.max(1, Math.floor(height * scale)),
    fit: "inside",
  });
  let full = await webp(picture, 85, 1);
  if (full.facts.byteLength > MAX_PRIVATE_IMAGE_BYTES) full = await webp(picture, 50, 1);
  const thumbnail = await webp(small(sharp(full.bytes)), 80);
  return {
    files: { full: full.bytes, thumbnail: thumbnail.bytes },
    facts: { full: full.facts, thumbnail: thumbnail.facts },
  };
}

/** Facts about an animation, and its first frame as a small still. */
export async function animationPreview(bytes: Uint8Array) {
  if (!startsWith(bytes, "GIF8")) throw new Error("It is no GIF");
  const {
    pages = 1,
    width = 0,
    pageHeight = 0,
  } = await sharp(bytes, {
    animated: true,
    limitInputPixels: MAX_GIF_SIDE * MAX_GIF_SIDE * MAX_PRIVATE_GIF_FRAMES,
  }).metadata();
  const fits = Math.max(width, pageHeight) <= MAX_GIF_SIDE && pages <= MAX_PRIVATE_GIF_FRAMES;
  if (pages < 2 || !fits) throw new Error("It is too large, or does not move");
  const preview = await webp(small(sharp(bytes)), 80);
  return {
    files: { preview: preview.bytes },
    facts: { width, height: pageHeight, frameCount: pages, preview: preview.facts },
  };
}

export const profilePhoto = (bytes: Uint8Array) => squareJpeg(bytes, PROFILE_PHOTO);
export const folderIcon = (bytes: Uint8Array) => squareJpeg(bytes, FOLDER_ICON);

/** As small as it must be. */
async function squareJpeg(bytes: Uint8Array, { side, maxBytes }: typeof PROFILE_PHOTO) {
  const source = withoutComments(bytes);
  await stillSize(source);
  const picture = await open(source)
    .resize(side, side, { fit: "cover" })
    .flatten({ background: "#ffffff" })
    .png({ compressionLevel: 0 })
    .toBuffer();
  for (const quality of [85, 70, 50, 30]) {
    const square = await sharp(picture).jpeg({ quality }).toBuffer();
    if (square.length <= maxBytes) return { files: { square }, facts: {} };
  }
  throw new Error("It does not get small enough");
}

const JPEG = "\xff\xd8\xff";
const PNG = "\x89PNG";
const PNG_HEADER_BYTES = 8;

/** A PNG without its comments: compressed ones can grow to gigabytes before anybody looks at them. */
function withoutComments(bytes: Uint8Array): Uint8Array {
  if (!startsWith(bytes, PNG)) return bytes;
  const source = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const kept = [source.subarray(0, PNG_HEADER_BYTES)];
  // Each part: the length of its content, its name, the content, a checksum.
  for (let at = PNG_HEADER_BYTES; at + 12 <= source.length; ) {
    const end = at + 12 + source.readUInt32BE(at);
    const name = source.toString("latin1", at + 4, at + 8);
    if (!["tEXt", "zTXt", "iTXt"].includes(name)) kept.push(source.subarray(at, end));
    at = end;
  }
  return Buffer.concat(kept);
}

async function stillSize(bytes: Uint8Array): Promise<{ width: number; height: number }> {
  const isKnown =
    startsWith(bytes, JPEG) ||
    startsWith(bytes, PNG) ||
    (startsWith(bytes, "RIFF") && startsWith(bytes.subarray(8), "WEBP"));
  if (!isKnown) throw new Error("It is no JPEG, PNG or WebP");
  const { pages = 1, autoOrient } = await open(bytes).metadata();
  if (pages > 1) throw new Error("It moves");
  return autoOrient;
}

/** The picture library would try every format it knows, down to the least tested. */
function startsWith(bytes: Uint8Array, text: string): boolean {
  return Buffer.from(bytes.subarray(0, text.length)).toString("latin1") === text;
}

const JPEG_SCAN = Buffer.from("ffda", "hex");
const JPEG_END = Buffer.from("ffd9", "hex");

/**
 * Cameras write slight faults that every browser shows. A copy may have lost the mark at the end of a JPEG; any fault
 * that is left with it tells that more is missing.
 */
function open(bytes: Uint8Array): Sharp {
  const source = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const isCut =
    startsWith(bytes, JPEG) && source.lastIndexOf(JPEG_END) < source.lastIndexOf(JPEG_SCAN);
  return sharp(isCut ? Buffer.concat([source, JPEG_END]) : source, {
    limitInputPixels: MAX_INPUT_PIXELS,
    failOn: isCut ? "warning" : "truncated",
  }).autoOrient();
}

function small(picture: Sharp): Sharp {
  return picture.resize(SMALL_SIDE, SMALL_SIDE, { fit: "inside", withoutEnlargement: true });
}
