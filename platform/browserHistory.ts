/**
 * The steps of this page in the browser's history. Android ends a whole browser that is not in front, also when a
 * camera needs the memory. Its tabs come back with their history, but without `sessionStorage`: a copy of that lies in
 * the step that the page is at.
 */

interface Step {
  /** The one that the back button takes back before it leaves the page. */
  readonly isGuard: boolean;
  readonly texts?: Readonly<Record<string, string>> | undefined;
}

const losesTexts = /Android/.test(navigator.userAgent);
/** A copy for every letter would be too many for the browser. */
const REST_MS = 500;
let copying: ReturnType<typeof setTimeout> | undefined;

const current = () => history.state as Step | null;
export const isAtGuard = (): boolean => current()?.isGuard === true;

export function addGuard(): void {
  // No copy stays behind.
  if (current()?.texts) history.replaceState(null, "");
  history.pushState({ isGuard: true, texts: textsOfTab() } satisfies Step, "");
}

/** After every change of what the tab keeps. */
export function copyTexts(): void {
  if (!losesTexts) return;
  clearTimeout(copying);
  copying = setTimeout(copy, REST_MS);
}

function copy(): void {
  clearTimeout(copying);
  history.replaceState({ isGuard: isAtGuard(), texts: textsOfTab() } satisfies Step, "");
}

function textsOfTab(): Step["texts"] {
  try {
    return losesTexts && sessionStorage.length > 0 ? { ...sessionStorage } : undefined;
  } catch {
    // A browser that refuses this has kept nothing.
    return undefined;
  }
}

let isLooking = losesTexts;

/** Once, before the tab is asked for anything. */
export function bringTextsBack(): void {
  if (!isLooking) return;
  isLooking = false;
  document.addEventListener("visibilitychange", copy);
  const texts = sessionStorage.length === 0 ? current()?.texts : undefined;
  for (const [name, text] of Object.entries(texts ?? {})) sessionStorage.setItem(name, text);
}
