import { AccessibilityInfo } from "react-native";
import type { AccessibilityDoor, AccessibilitySettings } from "./doors";

let settings: AccessibilitySettings = {
  reduceMotion: false,
  reduceTransparency: false,
  screenReader: false,
};
const listeners = new Set<() => void>();
let watching = false;

export const accessibility: AccessibilityDoor = {
  getSnapshot() {
    watch();
    return settings;
  },
  subscribe(listener) {
    watch();
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
  recommendedTimeout: (milliseconds) => AccessibilityInfo.getRecommendedTimeoutMillis(milliseconds),
};

/** The settings are read once and followed for the life of the program. */
function watch(): void {
  if (watching) return;
  watching = true;
  follow("reduceMotion", "reduceMotionChanged", AccessibilityInfo.isReduceMotionEnabled());
  follow(
    "reduceTransparency",
    "reduceTransparencyChanged",
    AccessibilityInfo.isReduceTransparencyEnabled(),
  );
  follow("screenReader", "screenReaderChanged", AccessibilityInfo.isScreenReaderEnabled());
}

function follow(
  setting: keyof AccessibilitySettings,
  event: "reduceMotionChanged" | "reduceTransparencyChanged" | "screenReaderChanged",
  first: Promise<boolean>,
): void {
  const store = (enabled: boolean) => {
    if (settings[setting] === enabled) return;
    settings = { ...settings, [setting]: enabled };
    for (const listener of [...listeners]) listener();
  };
  AccessibilityInfo.addEventListener(event, store);
  // A device that does not answer keeps the full effects.
  first.then(store, () => undefined);
}
