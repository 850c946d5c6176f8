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

// On the window, so that an open dialog can keep the key for itself.
addEventListener("keydown", (event) => {
  if (event.key === "Escape" && !event.isComposing && !event.defaultPrevented) press();
});

function guard(): void {
  if (guarded) return;
  history.pushState(null, "");
  guarded = true;
}

function press(): boolean {
  return [...entries].reverse().some((entry) => entry.handle());
}
