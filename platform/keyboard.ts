import { Keyboard, type KeyboardMetrics } from "react-native";
import { initialWindowMetrics } from "react-native-safe-area-context";
import type { KeyboardDoor } from "./keyboardDoor";

/** The system leaves the inset below the keyboard out of its height. */
const heightOf = (keyboard: KeyboardMetrics | undefined) =>
  keyboard && keyboard.height > 0
    ? keyboard.height + (initialWindowMetrics?.insets.bottom ?? 0)
    : 0;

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
