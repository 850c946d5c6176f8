import { Dimensions, Keyboard, type KeyboardMetrics } from "react-native";
import { initialWindowMetrics } from "react-native-safe-area-context";
import type { KeyboardDoor } from "./keyboardDoor";

/**
 * The system leaves out the bar below the keyboard. How high that is may not be known when the app starts; then the
 * keyboard's upper edge tells, unless the app shares the screen with another one.
 */
function heightOf(keyboard: KeyboardMetrics | undefined): number {
  if (!keyboard || keyboard.height <= 0) return 0;
  const bar = initialWindowMetrics?.insets.bottom ?? 0;
  return Math.max(keyboard.height + bar, Dimensions.get("window").height - keyboard.screenY);
}

/** The app draws behind the keyboard, so what it covers is its whole height. */
export const keyboard: KeyboardDoor = {
  height: () => (Keyboard.isVisible() ? heightOf(Keyboard.metrics()) : 0),
  windowHeight: (told) => told,
  subscribe(listener) {
    const subscriptions = [
      Keyboard.addListener("keyboardDidShow", ({ endCoordinates }) =>
        listener(heightOf(endCoordinates), true),
      ),
      Keyboard.addListener("keyboardDidHide", () => listener(0, false)),
    ];
    return () => {
      for (const subscription of subscriptions) subscription.remove();
    };
  },
};
