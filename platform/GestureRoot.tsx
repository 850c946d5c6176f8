import type { ReactNode } from "react";
import type { GestureResponderEvent } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { isStrayTap, type Tap } from "./secondTap";

/** Around the whole app: gestures work inside only. Fills its place. */
export function GestureRoot({ children }: { readonly children: ReactNode }) {
  return (
    <GestureHandlerRootView style={{ flex: 1 }} onStartShouldSetResponderCapture={takesTap}>
      {children}
    </GestureHandlerRootView>
  );
}

let last: Tap | undefined;

/** What the root takes for itself, no control gets. */
function takesTap({ target, nativeEvent }: GestureResponderEvent): boolean {
  const { timestamp, pageX, pageY } = nativeEvent;
  const tap = { target: target as unknown as Node, at: timestamp, x: pageX, y: pageY };
  const isStray = isStrayTap(tap, last);
  last = tap;
  return isStray;
}
