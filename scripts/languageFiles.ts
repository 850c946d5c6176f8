import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { translationBlocks } from "../core/i18n/translationBlocks";
import { translationLanguages } from "../core/i18n/translationLanguages";
import { indexRows } from "../core/i18n/translationSource";

/**
 * Writes the texts of each language into a file of its own, so that a browser fetches one language and not all of
 * them. The bundler offers the folder to the app as the module "language-files".
 */
export function writeLanguageFiles(folder: string): void {
  mkdirSync(folder, { recursive: true });
  const loaders = translationLanguages.map(
    (language) => `  ${JSON.stringify(language)}: () => import("./${language}"),\n`,
  );
  writeChanged(join(folder, "index.js"), `export const languageFiles = {\n${loaders.join("")}};\n`);
  for (const language of translationLanguages) {
    const rows = JSON.stringify(languageRows(language));
    writeChanged(join(folder, `${language}.js`), `export const rows = ${rows};\n`);
  }
}

/** The rows "English key|translation" of one language. */
export function languageRows(language: string): string {
  const column = translationLanguages.indexOf(language);
  return [...indexRows(translationBlocks)]
    .flatMap(([key, row]) => {
      const translation = row.split("|")[column];
      return translation === undefined ? [] : `${key}|${translation}`;
    })
    .join("\n");
}

/** Other builds may be reading the file: it is replaced whole, and only when it changes. */
function writeChanged(file: string, text: string): void {
  if (existsSync(file) && readFileSync(file, "utf8") === text) return;
  const fresh = `${file}.${process.pid}`;
  writeFileSync(fresh, text);
  renameSync(fresh, file);
}
