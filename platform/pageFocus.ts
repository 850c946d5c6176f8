import type { RefObject } from "react";
import type { View } from "react-native";

/** A phone's screen reader finds its place by itself. */
export const usePageFocus = (_page: RefObject<View | null>, _resting: boolean): void => undefined;
