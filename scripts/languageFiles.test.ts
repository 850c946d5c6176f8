import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { translationBlocks } from "../core/i18n/translationBlocks";
import { translationLanguages } from "../core/i18n/translationLanguages";
import { indexRows, translationSource } from "../core/i18n/translationSource";
import { writeLanguageFiles } from "./languageFiles";

it("a language's file has every text of the tables in that language", async () => {
  const folder = await mkdtemp(join(tmpdir(), "languages-"));
  try {
    writeLanguageFiles(folder);
    const { languageFiles } = await import(join(folder, "index.js"));
    expect(Object.keys(languageFiles)).toEqual(translationLanguages);
    const keys = [...indexRows(translationBlocks).keys()];
    for (const language of translationLanguages) {
      const { rows } = await import(join(folder, `${language}.js`));
      const texts = indexRows([rows]);
      const lost = keys.filter((key) => texts.get(key) !== translationSource.lookup(key, language));
      expect(lost).toEqual([]);
    }
  } finally {
    await rm(folder, { recursive: true });
  }
});
