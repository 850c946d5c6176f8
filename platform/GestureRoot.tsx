import type { ReactNode } from "react";
import { GestureHandlerRootView } from "react-native-gesture-handler";

/** Around the whole app: gestures work inside only. Fills its place. */
export function GestureRoot({ children }: { readonly children: ReactNode }) {
  return <GestureHandlerRootView style={{ flex: 1 }}>{children}</GestureHandlerRootView>;
}
