import { loadedRows, loadRows } from "./loadedRows";
import { isWrittenInCode } from "./translationLanguages";

/** What to wait for before a language is shown; undefined when its translations are there. */
export function loadTranslations(language: string): Promise<unknown> | undefined {
  return isWrittenInCode(language) ? undefined : loadRows(language);
}

class TranslationSource {
  // An entry stays one unsplit text until its row is first used.
  readonly #indexes = new Map<readonly string[], Map<string, string | string[]>>();

  /** The translation of a lower-cased English text, if there is one. */
  lookup(key: string, language: string): string | undefined {
    const rows = isWrittenInCode(language) ? undefined : loadedRows(language);
    if (!rows) return undefined;
    const index = this.#indexOf(rows.blocks);
    let row = index.get(key);
    if (typeof row === "string") {
      row = row.split("|");
      index.set(key, row);
    }
    return row?.[rows.languages.indexOf(language)];
  }

  #indexOf(blocks: readonly string[]): Map<string, string | string[]> {
    let index = this.#indexes.get(blocks);
    if (!index) {
      index = indexRows(blocks);
      this.#indexes.set(blocks, index);
    }
    return index;
  }
}

export const translationSource = new TranslationSource();

/** What follows the English key in each row, by that key in lower case. */
export function indexRows(blocks: readonly string[]): Map<string, string> {
  const index = new Map<string, string>();
  for (const block of blocks) {
    for (const line of block.split("\n")) {
      const keyEnd = line.indexOf("|");
      if (keyEnd > 0) index.set(line.slice(0, keyEnd).toLowerCase(), line.slice(keyEnd + 1));
    }
  }
  return index;
}
