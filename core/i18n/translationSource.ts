import { accountLanguages } from "../kernel/languages";
import { loadBlocks, loadedBlocks } from "./loadedBlocks";

const isWrittenInCode = (language: string) => language === "zh-CN" || language === "en";

/** The languages with a column in the translation rows, in column order. */
export const translationLanguages: readonly string[] = accountLanguages.filter(
  (language) => !isWrittenInCode(language),
);

/** What to wait for before a language is shown; undefined when its translations are there. */
export function loadTranslations(language: string): Promise<unknown> | undefined {
  return isWrittenInCode(language) ? undefined : loadBlocks();
}

class TranslationSource {
  // An entry stays one unsplit text until its row is first used.
  #index: Map<string, string | string[]> | undefined;

  /** The translation of a lower-cased English text, if there is one. */
  lookup(key: string, language: string): string | undefined {
    if (isWrittenInCode(language)) return undefined;
    const blocks = loadedBlocks();
    if (!blocks) return undefined;
    this.#index ??= indexRows(blocks);
    let row = this.#index.get(key);
    if (typeof row === "string") {
      row = row.split("|");
      this.#index.set(key, row);
    }
    return row?.[translationLanguages.indexOf(language)];
  }
}

export const translationSource = new TranslationSource();

function indexRows(blocks: readonly string[]): Map<string, string> {
  const index = new Map<string, string>();
  for (const block of blocks) {
    for (const line of block.split("\n")) {
      const keyEnd = line.indexOf("|");
      if (keyEnd > 0) index.set(line.slice(0, keyEnd).toLowerCase(), line.slice(keyEnd + 1));
    }
  }
  return index;
}
