import type { AccessibilityDoor, AccessibilitySettings } from "./doors";

const motion = matchMedia("(prefers-reduced-motion: reduce)");
const transparency = matchMedia("(prefers-reduced-transparency: reduce)");

let settings = read();

export const accessibility: AccessibilityDoor = {
  getSnapshot: () => settings,
  subscribe(listener) {
    const report = () => {
      const next = read();
      if (
        next.reduceMotion !== settings.reduceMotion ||
        next.reduceTransparency !== settings.reduceTransparency
      ) {
        settings = next;
      }
      listener();
    };
    motion.addEventListener("change", report);
    transparency.addEventListener("change", report);
    return () => {
      motion.removeEventListener("change", report);
      transparency.removeEventListener("change", report);
    };
  },
};

/** A browser never tells whether a screen reader runs. */
function read(): AccessibilitySettings {
  return {
    reduceMotion: motion.matches,
    reduceTransparency: transparency.matches,
    screenReader: false,
  };
}
