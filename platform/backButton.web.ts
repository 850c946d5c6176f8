import type { BackButtonDoor } from "./doors";

type Entry = { readonly handle: () => boolean };

const entries: Entry[] = [];
/** A step of the page's history that the browser's back button takes back before it leaves the page. */
let guarded = false;

/** The browser's back button, and Escape. */
export const backButton: BackButtonDoor = {
  subscribe(handle) {
    const entry: Entry = { handle };
    entries.push(entry);
    guard();
    return () => {
      const index = entries.indexOf(entry);
      if (index >= 0) entries.splice(index, 1);
    };
  },
};

addEventListener("popstate", () => {
  if (!guarded) return;
  guarded = false;
  if (press()) guard();
  else history.back();
});

// A text field lets no key through to the page, so Escape is heard on its way there.
addEventListener(
  "keydown",
  (event) => {
    if (event.key !== "Escape" || event.isComposing || isDialogOpen()) return;
    const field = document.activeElement;
    const isWriting = field?.matches('textarea, input:not([type="checkbox"])');
    // As on a phone, where the first press takes the keyboard away.
    if (isWriting && !field?.closest('[aria-modal="true"]')) (field as HTMLElement).blur();
    else press();
  },
  true,
);

/** A dialog in a window of its own takes Escape itself, when the key is released. */
const isDialogOpen = () => document.querySelector('body > :not(#root) [role="dialog"]') !== null;

function guard(): void {
  if (guarded) return;
  history.pushState(null, "");
  guarded = true;
}

function press(): boolean {
  if (isDialogOpen()) {
    document.dispatchEvent(new KeyboardEvent("keyup", { key: "Escape" }));
    return true;
  }
  return [...entries].reverse().some((entry) => entry.handle());
}
