import { type RefObject, useLayoutEffect, useRef } from "react";
import type { View } from "react-native";

/** On a phone the keyboard would come up. */
const FIELDS = "input, textarea";

/**
 * Whoever comes back to a page finds the keyboard's focus where it was, and on a new page at its title: left behind,
 * a screen reader says nothing of the page and begins at its top. `resting`: in front, and not moving.
 */
export function usePageFocus(view: RefObject<View | null>, resting: boolean): void {
  const left = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (!resting) return undefined;
    // In a browser the component hands out its element.
    const page = view.current as unknown as HTMLElement;
    // It went with the page that was in front.
    const focused = document.activeElement;
    if (!focused || focused === document.body || focused.closest("[aria-hidden=true]")) {
      (left.current ?? startOf(page))?.focus({ preventScroll: true });
    }
    return () => {
      const { activeElement } = document;
      const isKept = page.contains(activeElement) && !activeElement?.matches(FIELDS);
      left.current = isKept ? (activeElement as HTMLElement) : null;
    };
  }, [view, resting]);
}

/** The title. The first pages have one that is read out as it changes; a chat has a button instead. */
function startOf(page: HTMLElement): HTMLElement | null {
  const title = page.querySelector<HTMLElement>("h1, h2");
  if (!title) return page.querySelector("button");
  if (title.ariaLive) return null;
  title.tabIndex = -1;
  title.style.outline = "none";
  return title;
}
