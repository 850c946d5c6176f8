import { AccessibilityInfo } from "react-native";

/** Has a screen reader say something that nobody needs to find on the screen. */
export const announce = (text: string): void => AccessibilityInfo.announceForAccessibility(text);
