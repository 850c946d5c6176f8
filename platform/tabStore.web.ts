import { LazyPart } from "../lib/LazyPart";
import { bringTextsBack, copyTexts, removeCopy } from "./browserHistory";
import { canEncrypt, type SealedText, seal, unseal } from "./browserSecrets";
import { whenIdle } from "./idle";
import type { TabStoreDoor } from "./tabStoreDoor";

/** The last change of each name: a text that is still being sealed must not come back over a later one. */
const changes = new Map<string, symbol>();

export const tabStore: TabStoreDoor | undefined = {
  async read(name) {
    const text = stored(name);
    if (text === null) return undefined;
    // Not there yet is not lost: whoever asks decides how long to wait.
    const { unseal } = await sealing();
    try {
      const [iv = "", data = ""] = JSON.parse(text) as string[];
      return await unseal(name, { iv: bytesOf(iv), data: bytesOf(data).buffer });
    } catch {
      // The browser has lost the key.
      return undefined;
    }
  },
  async write(name, text) {
    const change = Symbol(name);
    changes.set(name, change);
    try {
      const { seal } = await sealing();
      const { iv, data } = await seal(name, text);
      if (changes.get(name) !== change) return;
      sessionStorage.setItem(name, JSON.stringify([iv, new Uint8Array(data)].map(lettersOf)));
      copyTexts();
    } catch {
      // An earlier text must not pass for this one.
      if (changes.get(name) === change) forget(name);
    }
  },
  remove(name) {
    changes.delete(name);
    forget(name);
  },
  clear() {
    changes.clear();
    try {
      sessionStorage.clear();
      removeCopy();
    } catch {
      // A browser that refuses this has kept nothing.
    }
  },
};

function stored(name: string): string | null {
  try {
    bringTextsBack();
    return sessionStorage.getItem(name);
  } catch {
    // The browser keeps nothing for this page.
    return null;
  }
}

function forget(name: string): void {
  try {
    sessionStorage.removeItem(name);
    if (sessionStorage.length === 0) removeCopy();
    else copyTexts();
  } catch {
    // A browser that refuses this has kept nothing.
  }
}

interface Sealing {
  readonly seal: (name: string, text: string) => Promise<SealedText>;
  readonly unseal: (name: string, sealed: SealedText) => Promise<string>;
}

const scriptSealing = new LazyPart<Sealing>(() => import("./scriptSealing"));
// Nobody who signs in should wait for it.
if (!canEncrypt) whenIdle(() => void scriptSealing.load());

const sealing = async () => (canEncrypt ? { seal, unseal } : scriptSealing.load());

/** The storage of a tab takes texts only: a letter for each byte. */
function lettersOf(bytes: Uint8Array): string {
  let text = "";
  for (const byte of bytes) text += String.fromCharCode(byte);
  return text;
}

const bytesOf = (letters: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(letters, (letter) => letter.charCodeAt(0));
