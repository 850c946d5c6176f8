import { madeOnce } from "../lib/madeOnce";
import { addEntry, keysFrom, readEntry, removeEntry, writeEntry } from "./browserStorage";

export interface SealedText {
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

/** Plain http addresses other than this machine get no encryption from the browser. */
export const canEncrypt = globalThis.crypto?.subtle !== undefined;

const remembered = new Map<string, string>();

/**
 * Texts in the browser's database, encrypted with a key that never leaves the browser's own keeping.
 * Where the browser can't encrypt they stay in memory.
 */
export async function readSecret(name: string): Promise<string | undefined> {
  if (!canEncrypt) return remembered.get(name);
  const sealed = (await readEntry("secrets", name)) as SealedText | undefined;
  return sealed && unseal(name, sealed);
}

/** The names that begin with the text. */
export async function secretsFrom(start: string): Promise<string[]> {
  if (canEncrypt) return keysFrom("secrets", start);
  return [...remembered.keys()].filter((name) => name.startsWith(start));
}

export async function writeSecret(name: string, text: string): Promise<void> {
  if (!canEncrypt) {
    remembered.set(name, text);
    return;
  }
  await writeEntry("secrets", name, await seal(name, text));
}

export async function removeSecret(name: string): Promise<void> {
  remembered.delete(name);
  if (canEncrypt) await removeEntry("secrets", name);
}

/** Only where the browser can encrypt. */
export async function seal(name: string, text: string): Promise<SealedText> {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const bytes = new TextEncoder().encode(text);
  const data = await crypto.subtle.encrypt(cipher(name, iv), await secretKey(), bytes);
  return { iv, data };
}

export async function unseal(name: string, { iv, data }: SealedText): Promise<string> {
  const bytes = await crypto.subtle.decrypt(cipher(name, iv), await secretKey(), data);
  return new TextDecoder().decode(bytes);
}

/** The name is sealed in: a value that was moved to another name does not open. */
function cipher(name: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: "AES-GCM", iv, additionalData: new TextEncoder().encode(name) };
}

const secretKey = madeOnce(makeKey);

async function makeKey(): Promise<CryptoKey> {
  const present = await readEntry("keys", "secrets");
  if (present) return present as CryptoKey;
  const extractable = false;
  const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, extractable, [
    "encrypt",
    "decrypt",
  ]);
  // Another window may have made one meanwhile.
  return (await addEntry("keys", "secrets", made)) as CryptoKey;
}
