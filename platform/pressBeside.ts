import type { ViewProps } from "react-native";

/** For the space around a dialog: a press there is a way out, but no control that takes the focus. */
export const pressBeside = (press: () => void): ViewProps => ({
  onStartShouldSetResponder: () => true,
  onResponderRelease: press,
});
