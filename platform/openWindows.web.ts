import type { OpenWindowsDoor } from "./doors";

const WORD = "window says ";

/** Plain http addresses offer no locks: there each window is alone. */
const locks: LockManager | undefined = navigator.locks;

/** A lock that many may hold ends with its window, however that goes. */
export const openWindows: OpenWindowsDoor = {
  say(word) {
    let takeBack = () => {};
    const isSaid = new Promise<void>((resolve) => {
      takeBack = resolve;
    });
    locks?.request(WORD + word, { mode: "shared" }, () => isSaid).catch(() => undefined);
    return takeBack;
  },
  async said() {
    const { held = [] } = (await locks?.query().catch(() => undefined)) ?? {};
    const names = held.map(({ name = "" }) => name).filter((name) => name.startsWith(WORD));
    return new Set(names.map((name) => name.slice(WORD.length)));
  },
};
