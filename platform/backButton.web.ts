import { addGuard, copyTexts, isAtGuard } from "./browserHistory";
import type { BackButtonDoor } from "./doors";

type Entry = { readonly handle: () => boolean };

const entries: Entry[] = [];
/** The page is on its way to that step again. */
let isReturning = false;

/** The browser's back button, and Escape. */
export const backButton: BackButtonDoor = {
  subscribe(handle) {
    const entry: Entry = { handle };
    entries.push(entry);
    if (!isReturning) guard();
    return () => {
      const index = entries.indexOf(entry);
      if (index >= 0) entries.splice(index, 1);
    };
  },
};

// Browsers pass over a step that a page makes while nobody touches it. So it is not made anew for every
// press: the page goes forward to the one it has.
addEventListener("popstate", () => {
  isReturning = !isAtGuard();
  if (!isReturning) return;
  // When it has come to rest: where nothing lies before the page it stays at this step.
  copyTexts();
  if (press()) {
    history.forward();
  } else {
    isReturning = false;
    history.back();
  }
});

// Where nothing lies before the page it stays open, without its step until the person goes on.
addEventListener(
  "click",
  () => {
    if (entries.length > 0) guard();
  },
  true,
);

// A text field lets no key through to the page, so Escape is heard on its way there.
addEventListener(
  "keydown",
  (event) => {
    if (event.key !== "Escape" || event.isComposing || isDialogOpen()) return;
    const field = document.activeElement;
    const isWriting = field?.matches('textarea, input:not([type="checkbox"])');
    // As on a phone, where the first press takes the keyboard away; a menu over the page goes before it.
    if (isWriting && !document.querySelector('#root [aria-modal="true"]')) {
      (field as HTMLElement).blur();
    } else {
      press();
    }
  },
  true,
);

/** A dialog in a window of its own takes Escape itself, when the key is released. It has no role while it fades in. */
const isDialogOpen = () => document.querySelector("body > :not(#root) [aria-modal]") !== null;

function guard(): void {
  if (!isAtGuard()) addGuard();
}

function press(): boolean {
  if (isDialogOpen()) {
    document.dispatchEvent(new KeyboardEvent("keyup", { key: "Escape" }));
    return true;
  }
  return [...entries].reverse().some((entry) => entry.handle());
}
