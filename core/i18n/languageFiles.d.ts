/** Made from the text tables by `scripts/languageFiles.ts` whenever the app is built: one file for each language. */
declare module "language-files" {
  /** Fetches the rows "English key|translation" of a language. */
  export const languageFiles: Readonly<Record<string, () => Promise<{ readonly rows: string }>>>;
}
