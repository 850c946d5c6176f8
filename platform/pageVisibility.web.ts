import type { ViewStyle } from "react-native";

// Hidden this way, a page keeps its scroll position and can't be reached by keyboard.
export const shownPage = { visibility: "inherit" } as unknown as ViewStyle;
export const hiddenPage = { visibility: "hidden" } as unknown as ViewStyle;

/** The browser paints a moving page once, not in every frame. */
export const movingPage = { willChange: "transform" } as unknown as ViewStyle;
