import type { PrivateTextsDoor } from "./doors";
import { files } from "./files";

/** Files of the app's own, which the system keeps from every other app. */
export const privateTexts: PrivateTextsDoor = {
  read: async (key) => files.readText(pathOf(key)),
  async write(key, text) {
    const path = pathOf(key);
    // Moved into place: an app that ends in the middle of writing keeps the former text.
    await files.writeText(`${path}.new`, text);
    await files.move(`${path}.new`, path);
  },
};

function pathOf(key: string): string {
  if (!files.documentDirectory) throw new Error("No directory for documents");
  return `${files.documentDirectory}private-${encodeURIComponent(key)}`;
}
