/** A browser's files of the moment go with the page. */
export const clearTemporaryFiles = async (): Promise<void> => undefined;
export const clearChosenFiles = clearTemporaryFiles;
