import { accountLanguages } from "../kernel/languages";

/** Texts are written in these two side by side, wherever they stand in the program. */
export const isWrittenInCode = (language: string) => language === "zh-CN" || language === "en";

/** The languages with a column in the translation rows, in column order. */
export const translationLanguages: readonly string[] = accountLanguages.filter(
  (language) => !isWrittenInCode(language),
);

/** Rows of "English key|translation|…" and the languages of their columns. */
export interface TranslationRows {
  readonly blocks: readonly string[];
  readonly languages: readonly string[];
}
