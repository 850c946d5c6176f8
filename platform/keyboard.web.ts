import type { KeyboardDoor } from "./keyboardDoor";

/** Less than this is a bar of the browser that comes and goes. */
const LEAST_KEYBOARD = 80;
const REST_MS = 120;

/** On an iPhone `innerHeight` is that of what can be seen. */
const pageHeight = () => document.documentElement.clientHeight;

/**
 * A browser tells only which part of the page can be seen. Where it makes the page itself smaller for the
 * keyboard, nothing is covered.
 */
function height(): number {
  const view = window.visualViewport;
  if (!view || view.scale > 1) return 0;
  const covered = Math.round(pageHeight() - view.offsetTop - view.height);
  return covered >= LEAST_KEYBOARD ? covered : 0;
}

export const keyboard: KeyboardDoor = {
  height,
  // The toolkit tells the height of what can be seen.
  windowHeight: pageHeight,
  subscribe(listener) {
    const view = window.visualViewport;
    let rest: ReturnType<typeof setTimeout> | undefined;
    const report = () => {
      // An iPhone moves the page up with the field, and its head out of sight. The chat lifts its own field.
      const isLifted = document.activeElement?.closest("#pelio-chat-panel-dock");
      if (isLifted && view && view.scale <= 1 && view.offsetTop > 0) window.scrollTo(0, 0);
      clearTimeout(rest);
      listener(height(), false);
      rest = setTimeout(() => listener(height(), height() > 0), REST_MS);
    };
    view?.addEventListener("resize", report);
    view?.addEventListener("scroll", report);
    return () => {
      clearTimeout(rest);
      view?.removeEventListener("resize", report);
      view?.removeEventListener("scroll", report);
    };
  },
};
