/** Once every row has its translations, the tests let no text of a screen go without them. */
export const tablesComplete = true;
