/**
 * The steps of this page in the browser's history. Android ends a whole browser that is not in front, also when a
 * camera needs the memory. Its tabs come back with their history, but without `sessionStorage`: a copy of that lies in
 * the step that the page is at.
 */

interface Step {
  /** The one that the back button takes back before it leaves the page. */
  readonly isGuard: boolean;
  readonly texts?: Readonly<Record<string, string>>;
}

const losesTexts = /Android/.test(navigator.userAgent);
/** Browsers refuse to change a step with every letter. */
const REST_MS = 500;
let copying: ReturnType<typeof setTimeout> | undefined;

const current = () => history.state as Step | null;
export const isAtGuard = (): boolean => current()?.isGuard === true;

export function addGuard(): void {
  // Later only the copy in the new step can be removed.
  removeCopy();
  history.pushState({ isGuard: true } satisfies Step, "");
  copyTexts();
}

/** After every change of what the tab keeps. */
export function copyTexts(): void {
  if (!losesTexts) return;
  clearTimeout(copying);
  copying = setTimeout(copy, REST_MS);
}

/** At once: nothing is left behind a sign-out, not even for a moment. */
export function removeCopy(): void {
  if (current()?.texts) history.replaceState({ isGuard: isAtGuard() } satisfies Step, "");
}

/** Before the tab is asked for anything. */
export function bringTextsBack(): void {
  if (sessionStorage.length > 0) return;
  const texts = Object.entries(current()?.texts ?? {});
  for (const [name, text] of texts) sessionStorage.setItem(name, text);
}

if (losesTexts) document.addEventListener("visibilitychange", copy);

function copy(): void {
  try {
    const texts = { ...sessionStorage };
    history.replaceState({ isGuard: isAtGuard(), texts } satisfies Step, "");
  } catch {
    // More than the browser takes. An earlier copy must not pass for this one.
    removeCopy();
  }
}
