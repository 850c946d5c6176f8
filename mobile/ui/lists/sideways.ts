import type { ScrollViewProps } from "react-native";

/** For what scrolls sideways: the page frame of a browser leaves such fingers to the app everywhere else. */
export const sideways = { dataSet: { sideways: true } } as ScrollViewProps;
