import { AESEncryptionKey, AESSealedData, aesDecryptAsync, aesEncryptAsync } from "expo-crypto";
import { readDirectoryAsync } from "expo-file-system/legacy";
import { madeOnce } from "../lib/madeOnce";
import type { PrivateTextsDoor } from "./doors";
import { files } from "./files";
import { secureStore } from "./secureStore";

const KEY = "velmar.private-texts.key";

/** The package's types lose what its classes have from those below them. */
interface KeyMaker {
  generate(): Promise<AESEncryptionKey & { encoded(encoding: "hex"): Promise<string> }>;
  import(text: string, encoding: "hex"): Promise<AESEncryptionKey>;
}
const keys = AESEncryptionKey as unknown as KeyMaker;

interface SealedText {
  combined(encoding: "base64"): Promise<string>;
}

/** The text begins with 12 bytes of its own. */
const IV_LETTERS = 16;

/** Files of the app's own, encrypted with a key that the system's secure store keeps. */
export const privateTexts: PrivateTextsDoor = {
  async readAll(folder) {
    const directory = directoryOf(folder);
    const texts = new Map<string, string>();
    if (!(await files.info(directory))) return texts;
    // Without it nothing can be said about them.
    await secretKey();
    for (const file of await readDirectoryAsync(directory)) {
      const name = decodeURIComponent(file);
      const sealed = (await files.readText(pathOf(folder, name))) ?? "";
      const text = await unsealed(folder, name, sealed).catch(() => undefined);
      if (text !== undefined) texts.set(name, text);
      // It was half written, or sealed with a lost key: nobody will read it any more.
      else await files.remove(pathOf(folder, name));
    }
    return texts;
  },
  async write(folder, name, text) {
    const sealed = (await aesEncryptAsync(new TextEncoder().encode(text), await secretKey(), {
      additionalData: sealedName(folder, name),
    })) as unknown as SealedText;
    // `ciphertext` gives bytes on Android, whatever encoding it is asked for.
    const data = await sealed.combined("base64");
    await files.makeDirectory(directoryOf(folder));
    const path = pathOf(folder, name);
    // Moved into place: an app that ends in the middle of writing keeps the former text.
    await files.writeText(`${path}.new`, data);
    await files.move(`${path}.new`, path);
  },
  remove: (folder, name) => files.remove(pathOf(folder, name)),
  clear: (folder) => files.remove(directoryOf(folder)),
};

function directoryOf(folder: string): string {
  if (!files.documentDirectory) throw new Error("No directory for documents");
  return `${files.documentDirectory}private/${fileName(folder)}/`;
}

const pathOf = (folder: string, name: string) => `${directoryOf(folder)}${fileName(name)}`;

/** Paths are addresses: what is encoded once for the disk is encoded once more for them. */
const fileName = (name: string) => encodeURIComponent(encodeURIComponent(name));

/** Sealed in with the text: a file that was moved to another name does not open. */
const sealedName = (folder: string, name: string) => new TextEncoder().encode(`${folder}/${name}`);

async function unsealed(folder: string, name: string, text: string): Promise<string> {
  const sealed = AESSealedData.fromParts(text.slice(0, IV_LETTERS), text.slice(IV_LETTERS));
  const bytes = await aesDecryptAsync(sealed, await secretKey(), {
    additionalData: sealedName(folder, name),
  });
  // The package gives its whole buffer, which may be longer than the text.
  return new TextDecoder().decode(bytes).replace(/\0+$/, "");
}

const secretKey = madeOnce(makeKey);

async function makeKey(): Promise<AESEncryptionKey> {
  const present = await secureStore.get(KEY);
  if (present !== null) return keys.import(present, "hex");
  const made = await keys.generate();
  await secureStore.set(KEY, await made.encoded("hex"));
  return made;
}
