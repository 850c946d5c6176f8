import { xchacha20poly1305 } from "@noble/ciphers/chacha.js";
import { madeOnce } from "../lib/madeOnce";
import type { SealedText } from "./browserSecrets";
import { addEntry } from "./browserStorage";

/**
 * For pages at plain http addresses, where the browser encrypts nothing. Scripts of the page could read the key: this
 * is for texts that lie apart from it and go with the tab.
 */
export async function seal(name: string, text: string): Promise<SealedText> {
  const iv = crypto.getRandomValues(new Uint8Array(24));
  const cipher = xchacha20poly1305(await tabKey(), iv, new TextEncoder().encode(name));
  return { iv, data: new Uint8Array(cipher.encrypt(new TextEncoder().encode(text))).buffer };
}

export async function unseal(name: string, { iv, data }: SealedText): Promise<string> {
  const cipher = xchacha20poly1305(await tabKey(), iv, new TextEncoder().encode(name));
  return new TextDecoder().decode(cipher.decrypt(new Uint8Array(data)));
}

const tabKey = madeOnce(makeKey);

async function makeKey(): Promise<Uint8Array> {
  const made = crypto.getRandomValues(new Uint8Array(32));
  // Kept when there is one already, also from another window.
  return (await addEntry("keys", "tabs", made)) as Uint8Array;
}
