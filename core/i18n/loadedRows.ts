import { translationBlocks } from "./translationBlocks";
import { type TranslationRows, translationLanguages } from "./translationLanguages";

const rows: TranslationRows = { blocks: translationBlocks, languages: translationLanguages };

/** The rows that hold a language. On a phone all of them are part of the program. */
export const loadedRows = (_language: string): TranslationRows | undefined => rows;

/** Settles when the rows of a language are there; undefined when they are there already. */
export const loadRows = (_language: string): Promise<unknown> | undefined => undefined;
