import { moveEntry, readEntry, removeEntry, writeEntry } from "./browserStorage";
import type { FilesDoor } from "./doors";
// Opens the database when this module runs, not at the first read.
import "./browserStorage";

const readText = async (path: string) => {
  const text = await readEntry("files", path);
  return typeof text === "string" ? text : undefined;
};

/** Texts in the browser's database behind made-up addresses; directories exist by their names alone. */
export const files: FilesDoor = {
  documentDirectory: "file:///documents/",
  async info(path) {
    const text = await readText(path);
    return text === undefined
      ? undefined
      : { size: new TextEncoder().encode(text).length, isDirectory: false };
  },
  readText,
  writeText: (path, text) => writeEntry("files", path, text),
  makeDirectory: async () => undefined,
  move: (from, to) => moveEntry("files", from, to),
  remove: (path) => removeEntry("files", path),
};
