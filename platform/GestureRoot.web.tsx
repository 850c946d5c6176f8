import type { ReactNode } from "react";
import { View } from "react-native";

/** In a browser gestures need nothing around them, and the first screen has none to fetch. */
export function GestureRoot({ children }: { readonly children: ReactNode }) {
  return <View style={{ flex: 1 }}>{children}</View>;
}
