import type { ReactNode } from "react";
import { View } from "react-native";

/** In a browser gestures need nothing around them, and the first screen has none to fetch. */
export function GestureRoot({ children }: { readonly children: ReactNode }) {
  return <View style={{ flex: 1 }}>{children}</View>;
}

const CONTROLS = "a, button, input, textarea, [role], [tabindex]";
const SECOND_TAP_MS = 400;
const SAME_PLACE = 24;

let last = { control: null as Element | null, at: 0, x: 0, y: 0 };
let isStray = false;

const tapOf = ({ target, timeStamp, clientX, clientY }: MouseEvent) => {
  return { control: (target as Element).closest(CONTROLS), at: timeStamp, x: clientX, y: clientY };
};

/**
 * Some people tap everything twice. The second tap presses only what the first has pressed: anything else came up under
 * the finger, or moved there, and nobody has seen it yet.
 */
function isStrayTap({ control, at, x, y }: typeof last): boolean {
  const isSecond = at - last.at < SECOND_TAP_MS && Math.hypot(x - last.x, y - last.y) < SAME_PLACE;
  if (!isSecond || control === last.control) return false;
  // Where the first control still is, the next one was beside it all the time.
  return document.elementFromPoint(last.x, last.y)?.closest(CONTROLS) !== last.control;
}

// Switches follow the finger, and wait for no click.
addEventListener(
  "pointerdown",
  (event) => {
    isStray = event.pointerType !== "mouse" && isStrayTap(tapOf(event));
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
    isStray ||= event.detail > 1 && isStrayTap(tap);
    // Whoever taps on and on, since nothing seems to happen, still means the first control.
    last = isStray ? { ...last, at: tap.at } : tap;
    if (!isStray) return;
    event.preventDefault();
    event.stopPropagation();
  },
  true,
);

// Whoever has typed since the last tap means the next one: the button to send is made anew for each text.
addEventListener(
  "input",
  () => {
    last.at = Number.NEGATIVE_INFINITY;
  },
  true,
);
