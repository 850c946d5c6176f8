import { canEncrypt, readSecret, removeSecret, secretsFrom, writeSecret } from "./browserSecrets";
import type { PrivateTextsDoor } from "./doors";
import { tabStore } from "./tabStore";

const inBrowser: PrivateTextsDoor = {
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

const folders = new Map<string, Map<string, string>>();

/** A folder is one entry of the tab. */
const inTab: PrivateTextsDoor = {
  async readAll(folder) {
    const kept = folders.has(folder) ? undefined : await tabStore?.read(entryOf(folder));
    if (kept !== undefined) folders.set(folder, new Map(JSON.parse(kept)));
    return new Map(folders.get(folder));
  },
  async write(folder, name, text) {
    folders.set(folder, new Map(folders.get(folder)).set(name, text));
    await keep(folder);
  },
  async remove(folder, name) {
    if (folders.get(folder)?.delete(name)) await keep(folder);
  },
  async clear(folder) {
    folders.delete(folder);
    tabStore?.remove(entryOf(folder));
  },
};

const entryOf = (folder: string) => `velmar.tab.texts.${folder}`;

async function keep(folder: string): Promise<void> {
  await tabStore?.write(entryOf(folder), JSON.stringify([...(folders.get(folder) ?? [])]));
}

/** Where the browser encrypts nothing they last as long as the tab. */
export const privateTexts: PrivateTextsDoor = canEncrypt ? inBrowser : inTab;
