import { expect, test } from "vitest";
import { attachmentFamily, imageFamily } from "../api/mediaFamilies";
import { MAX_ANNOUNCEMENT_LENGTH, MAX_TEXT_LENGTH } from "../kernel/limits";
import { MAX_PRIVATE_IMAGE_BYTES, MOST_IMAGES_AT_ONCE } from "../messages/mediaLimits";
import { translationBlocks } from "./translationBlocks";

const MIB = 1024 ** 2;

test("texts name the limits as they are", () => {
  for (const { texts, maxBytes } of [imageFamily, attachmentFamily]) {
    expect(texts.size).toContain(` ${maxBytes / MIB} MiB`);
  }
  const english = translationBlocks.join("\n").replace(/\|.*/g, "");
  const named = [...english.matchAll(/(\d[\d,]*)(?: characters| MiB| photos)/g)].map(([, limit]) =>
    Number(limit?.replace(",", "")),
  );
  const names = 128;
  const ids = 256;
  expect(new Set(named)).toEqual(
    new Set([
      MAX_TEXT_LENGTH,
      MAX_ANNOUNCEMENT_LENGTH,
      MAX_PRIVATE_IMAGE_BYTES / MIB,
      MOST_IMAGES_AT_ONCE,
      names,
      ids,
    ]),
  );
});
