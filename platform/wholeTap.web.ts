import type { GestureResponderEvent, ViewProps } from "react-native";

/**
 * For a control that acts as soon as the finger lifts. The browser's click comes a moment later, and would go to
 * what stands there by then: a question that the control has asked would be answered unread.
 */
export const wholeTap: ViewProps = {
  onTouchEnd(event: GestureResponderEvent) {
    if (event.cancelable) event.preventDefault();
  },
};
