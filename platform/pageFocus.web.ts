import { type RefObject, useLayoutEffect, useRef } from "react";
import type { View } from "react-native";

/** On a phone the keyboard would come up. */
const FIELDS = "input, textarea";

/**
 * Whoever comes back to a page finds the keyboard's focus where it was, and on a new page at its title: without any,
 * a screen reader says nothing of the page. `resting`: in front, and not moving.
 */
export function usePageFocus(view: RefObject<View | null>, resting: boolean): void {
  const left = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (!resting) return undefined;
    // In a browser the component hands out its element.
    const page = view.current as unknown as HTMLElement;
    const begin = () => {
      // What had it may have gone meanwhile.
      for (const start of [left.current, titleOf(page)]) {
        if (isFocusLost()) start?.focus({ preventScroll: true });
      }
      if (!isFocusLost()) later.disconnect();
    };
    // The title may come later, as while a part of the app is being fetched.
    const later = new MutationObserver(begin);
    later.observe(page, { childList: true, subtree: true });
    begin();
    return () => {
      later.disconnect();
      const { activeElement } = document;
      const isKept = page.contains(activeElement) && !activeElement?.matches(FIELDS);
      left.current = isKept ? (activeElement as HTMLElement) : null;
    };
  }, [view, resting]);
}

/** It went with the page that was in front. */
function isFocusLost(): boolean {
  const { activeElement: focused } = document;
  return !focused || focused === document.body || focused.closest("[aria-hidden=true]") !== null;
}

/** By itself no title takes the focus. It is no control, and shows no frame. */
function titleOf(page: HTMLElement): HTMLElement | null {
  const title = page.querySelector<HTMLElement>("h1:not([aria-busy=true] *)");
  if (title) {
    title.tabIndex = -1;
    title.style.outline = "none";
  }
  return title;
}

/**
 * Most buttons are disabled while their change is saved, and a browser takes the focus from them then: whoever uses a
 * keyboard would begin at the top of the page again. Presses are refused without this attribute too, and screen readers
 * go by `aria-disabled`.
 */
document.addEventListener("focusout", ({ target, relatedTarget }) => {
  if (!(target instanceof HTMLButtonElement && target.disabled) || relatedTarget) return;
  target.disabled = false;
  target.focus({ preventScroll: true });
});
