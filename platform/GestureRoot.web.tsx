import type { ReactNode } from "react";
import { View } from "react-native";
import { isStrayTap, type Tap } from "./secondTap";

/** In a browser gestures need nothing around them, and the first screen has none to fetch. */
export function GestureRoot({ children }: { readonly children: ReactNode }) {
  return <View style={{ flex: 1 }}>{children}</View>;
}

let last: Tap | undefined;
let isStray = false;

const tapOf = ({ target, timeStamp, clientX, clientY }: MouseEvent): Tap => {
  return { target: target as Node, at: timeStamp, x: clientX, y: clientY };
};

// Switches follow the finger, and wait for no click.
addEventListener(
  "pointerdown",
  (event) => {
    isStray = event.pointerType !== "mouse" && isStrayTap(tapOf(event), last);
    if (isStray) event.stopPropagation();
  },
  true,
);

addEventListener(
  "click",
  (event) => {
    // A key, a screen reader, or the app itself.
    if (event.detail === 0) return;
    const tap = tapOf(event);
    // A mouse counts its clicks, as quick as the person has set it.
    isStray ||= event.detail > 1 && isStrayTap(tap, last);
    last = tap;
    if (!isStray) return;
    event.preventDefault();
    event.stopPropagation();
  },
  true,
);
