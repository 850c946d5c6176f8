import type { ViewProps } from "react-native";

/** Props for a view that reports its height, in whole points. */
export function useHeight(report: (height: number) => void): ViewProps {
  return { onLayout: ({ nativeEvent }) => report(Math.ceil(nativeEvent.layout.height)) };
}
