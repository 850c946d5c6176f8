import { z } from "zod";
import { isAbsoluteUrl, timeMs, uuid } from "../kernel/fields";

export function integerBetween(least: number, most: number) {
  return z.number().int().min(least).max(most);
}

/** The thumbnail of an image, or the still picture of a video or GIF. */
export function smallRendition(maxBytes: number) {
  return z
    .object({
      contentType: z.literal("image/webp"),
      byteLength: integerBetween(1, maxBytes),
      width: integerBetween(1, 320),
      height: integerBetween(1, 320),
    })
    .strict();
}

export const preparedUpload = z.object({ mediaId: uuid, uploadExpiresAtMs: timeMs }).strict();

export const accessGrant = z
  .object({ url: z.string().max(8192).refine(isAbsoluteUrl), expiresAtMs: timeMs })
  .strict();
