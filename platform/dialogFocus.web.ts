import type { View } from "react-native";

const STOPS = "a[href], button, input, textarea, [tabindex]";
const FIELDS = "input, textarea";

/**
 * Keeps the keyboard's focus inside a dialog that lies in the page, and gives it back in the end. A text
 * field keeps it until the tab key is pressed: on a phone its keyboard would go.
 */
export function holdFocus(view: View): () => void {
  // In a browser the component hands out its element.
  const dialog = view as unknown as HTMLElement;
  const before = document.activeElement;
  const stops = () =>
    [...dialog.querySelectorAll<HTMLElement>(STOPS)].filter(
      (stop) => stop.tabIndex >= 0 && !stop.matches(":disabled") && stop.offsetParent !== null,
    );
  const keepInside = (event: KeyboardEvent) => {
    if (event.key !== "Tab") return;
    const all = stops();
    const [first, last] = [all[0], all.at(-1)];
    const isLeaving = document.activeElement === (event.shiftKey ? first : last);
    if (!isLeaving && dialog.contains(document.activeElement)) return;
    event.preventDefault();
    (event.shiftKey ? last : first)?.focus();
  };
  if (!before?.matches(FIELDS)) stops()[0]?.focus({ preventScroll: true });
  addEventListener("keydown", keepInside, true);
  return () => {
    removeEventListener("keydown", keepInside, true);
    const isLost = document.activeElement === document.body;
    if (isLost && before instanceof HTMLElement) before.focus({ preventScroll: true });
  };
}
