import { View } from "react-native";
import type { RetainedPaneProps } from "./doors";

export function RetainedPane({ searchHidden, style, children }: RetainedPaneProps) {
  return (
    <View
      collapsable={false}
      aria-hidden={searchHidden}
      importantForAccessibility={searchHidden ? "no-hide-descendants" : "auto"}
      style={[
        style,
        // Without a display of its own the list would lose its place.
        searchHidden && { opacity: 0, pointerEvents: "none" },
      ]}
    >
      {children}
    </View>
  );
}
