import { readSecret, removeSecret, secretsFrom, writeSecret } from "./browserSecrets";
import type { PrivateTextsDoor } from "./doors";

export const privateTexts: PrivateTextsDoor = {
  async readAll(folder) {
    const start = pathOf(folder, "");
    const texts = new Map<string, string>();
    for (const path of await secretsFrom(start)) {
      // One that was sealed with a lost key must not keep the others from being read.
      const text = await readSecret(path).catch(() => undefined);
      if (text !== undefined) texts.set(decodeURIComponent(path.slice(start.length)), text);
    }
    return texts;
  },
  write: (folder, name, text) => writeSecret(pathOf(folder, name), text),
  remove: (folder, name) => removeSecret(pathOf(folder, name)),
  async clear(folder) {
    for (const path of await secretsFrom(pathOf(folder, ""))) await removeSecret(path);
  },
};

const pathOf = (folder: string, name: string) =>
  `${encodeURIComponent(folder)}/${encodeURIComponent(name)}`;
