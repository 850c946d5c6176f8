import type { ViewStyle } from "react-native";
import { Easing, type SharedValue, withTiming } from "react-native-reanimated";

export const SLIDE_MS = 280;

/** Takes a motion of pages to its end, which is 1. */
export function slidePages(progress: SharedValue<number>): void {
  const duration = Math.round(SLIDE_MS * (1 - progress.value));
  progress.value = withTiming(1, { duration, easing: Easing.out(Easing.cubic) });
}

/** Styles of a page on its way to the end of a motion, and of any other. */
export const slidingPage: ViewStyle = {};
export const placedPage: ViewStyle = {};
