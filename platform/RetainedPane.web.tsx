import { View, type ViewStyle } from "react-native";
import type { RetainedPaneProps } from "./doors";

// Hidden this way, a list keeps its scroll position and its controls can't be reached by keyboard.
const hidden = { visibility: "hidden" } as unknown as ViewStyle;

export function RetainedPane({ searchHidden, style, children }: RetainedPaneProps) {
  return (
    <View aria-hidden={searchHidden} style={[style, searchHidden && hidden]}>
      {children}
    </View>
  );
}
