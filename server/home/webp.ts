import type { Sharp } from "sharp";

/** The longest side of the small pictures that stand for media in a chat. */
export const SMALL_SIDE = 320;

/** What a reference says about a picture that the server made. */
export interface Rendition {
  contentType: "image/webp";
  byteLength: number;
  width: number;
  height: number;
}

export interface MadeRendition {
  bytes: Uint8Array;
  facts: Rendition;
}

/** Large pictures take five times as long with the ordinary effort, and get hardly smaller by it. */
export async function webp(picture: Sharp, quality: number, effort = 4): Promise<MadeRendition> {
  const { data, info } = await picture
    .webp({ quality, effort })
    .toBuffer({ resolveWithObject: true });
  const { width, height, size: byteLength } = info;
  return { bytes: data, facts: { contentType: "image/webp", byteLength, width, height } };
}
