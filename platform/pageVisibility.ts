import type { ViewStyle } from "react-native";

/** For pages behind others: they keep their layout and scroll position, and can't be seen or reached. */
export const shownPage: ViewStyle = { opacity: 1 };
export const hiddenPage: ViewStyle = { opacity: 0 };

export const movingPage: ViewStyle = {};
