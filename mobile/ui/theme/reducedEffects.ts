import { useSyncExternalStore } from "react";
import { accessibility } from "../../../platform/accessibility";
import type { AccessibilitySettings } from "../../../platform/doors";

/** What the person asked the system to leave out; follows changes. */
export const useReducedEffects = (): AccessibilitySettings =>
  useSyncExternalStore(accessibility.subscribe, accessibility.current, accessibility.current);
