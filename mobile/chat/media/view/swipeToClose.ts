import { type SharedValue, withSpring, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";

/** A swipe down closes the viewer when it came this far. */
export const CLOSING_DISTANCE = 90;
const CLOSED_OFFSET = 600;
const CLOSING_MS = 180;
const SPRING = { damping: 24, stiffness: 320, mass: 0.7 };

/** Lets the content go: down and away, or back to its place. Runs on the thread that follows the fingers. */
export function endSwipe(
  offset: SharedValue<number>,
  closes: boolean,
  onClose: (() => void) | undefined,
): void {
  "worklet";
  if (!closes || !onClose) {
    offset.value = withSpring(0, SPRING);
    return;
  }
  offset.value = withTiming(CLOSED_OFFSET, { duration: CLOSING_MS }, (finished) => {
    if (finished) scheduleOnRN(onClose);
  });
}
