import type { OpenWindowsDoor } from "./doors";

/** Locks are listed for all windows together: their names tell this one from the others. */
const own = `window ${Math.random()} says `;

/** Plain http addresses offer no locks: there each window is alone. */
const locks: LockManager | undefined = navigator.locks;

/** A lock ends with its window, however that goes. */
export const openWindows: OpenWindowsDoor = {
  say(word) {
    let takeBack = () => {};
    const isSaid = new Promise<void>((resolve) => {
      takeBack = resolve;
    });
    locks?.request(own + word, { mode: "shared" }, () => isSaid).catch(() => undefined);
    return takeBack;
  },
  said: async () => wordsIn(await heldNames()),
  async isSaidElsewhere(word) {
    const names = await heldNames();
    return wordsIn(names.filter((name) => !name.startsWith(own))).has(word);
  },
};

async function heldNames(): Promise<string[]> {
  const { held = [] } = (await locks?.query().catch(() => undefined)) ?? {};
  return held.map(({ name = "" }) => name);
}

const wordsIn = (names: readonly string[]): Set<string> =>
  new Set(names.flatMap((name) => /^window \S+ says (.+)$/s.exec(name)?.[1] ?? []));
