import type { ViewStyle } from "react-native";
import type { SharedValue } from "react-native-reanimated";

export const SLIDE_MS = 280;

/** The browser moves the pages there by itself: a script would have to run in every frame. */
export function slidePages(progress: SharedValue<number>): void {
  progress.value = 1;
}

export const slidingPage = {
  transitionProperty: "transform",
  transitionDuration: `${SLIDE_MS}ms`,
  transitionTimingFunction: "cubic-bezier(0.215, 0.61, 0.355, 1)",
} as ViewStyle;
export const placedPage = { transitionDuration: "0s" } as ViewStyle;
