import { type RefObject, useLayoutEffect, useRef } from "react";
import type { View } from "react-native";

/** On a phone the keyboard would come up. */
const FIELDS = "input, textarea";

/** Whoever comes back to a page finds the keyboard's focus where it was. `resting`: in front, and not moving. */
export function usePageFocus(view: RefObject<View | null>, resting: boolean): void {
  const left = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (!resting) return undefined;
    // In a browser the component hands out its element.
    const page = view.current as unknown as HTMLElement;
    // It went with the page that was in front.
    if (document.activeElement === document.body) left.current?.focus({ preventScroll: true });
    return () => {
      const { activeElement } = document;
      const isKept = page.contains(activeElement) && !activeElement?.matches(FIELDS);
      left.current = isKept ? (activeElement as HTMLElement) : null;
    };
  }, [view, resting]);
}
