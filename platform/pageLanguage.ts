/** Screen readers of a phone read the language from the texts. */
export const showPageLanguage = (_language: string, _rtl: boolean): void => undefined;
