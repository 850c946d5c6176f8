import { useEffect, useRef } from "react";

/** The second tap of a double one comes within this time. */
const DOUBLE_TAP_MS = 400;

/**
 * For a button that another one takes the place of as soon as it is pressed: the second tap of a double one
 * was meant for the first button as well.
 */
export function useDoubleTap(isGone: boolean) {
  const last = useRef({ pressedAt: Number.NEGATIVE_INFINITY, isWaiting: false });
  const press = () => {
    last.current = { pressedAt: performance.now(), isWaiting: true };
  };
  // Drawing may take long; taps wait meanwhile.
  useEffect(() => {
    if (!isGone || !last.current.isWaiting) return;
    last.current = { pressedAt: performance.now(), isWaiting: false };
  }, [isGone]);
  return {
    /** The button was pressed. */
    press,
    /** For the button that takes its place. */
    unlessSecond: (action: () => void) => () => {
      if (performance.now() - last.current.pressedAt > DOUBLE_TAP_MS) action();
    },
  };
}
