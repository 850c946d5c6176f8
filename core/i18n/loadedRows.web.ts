import { languageFiles } from "language-files";
import { LazyPart } from "../../lib/LazyPart";
import type { TranslationRows } from "./translationLanguages";

/** A browser fetches the file of the language that it shows. */
const parts = new Map(
  Object.entries(languageFiles).map(([language, fetchFile]) => [
    language,
    new LazyPart(
      async (): Promise<TranslationRows> => ({
        blocks: [(await fetchFile()).rows],
        languages: [language],
      }),
    ),
  ]),
);

export const loadedRows = (language: string): TranslationRows | undefined =>
  parts.get(language)?.loaded;

export function loadRows(language: string): Promise<unknown> | undefined {
  const part = parts.get(language);
  return part?.loaded ? undefined : part?.load();
}
