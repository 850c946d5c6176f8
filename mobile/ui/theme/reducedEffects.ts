import { accessibility } from "../../../platform/accessibility";
import type { AccessibilitySettings } from "../../../platform/doors";
import { useStore } from "../page/useStore";

/** What the person asked the system to leave out; follows changes. */
export const useReducedEffects = (): AccessibilitySettings => useStore(accessibility);
