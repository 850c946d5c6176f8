import type { ViewProps } from "react-native";

/**
 * For the space around a dialog: a press there is a way out, but no control that takes the focus. It counts with
 * the click: that comes after the finger has lifted, and would go to what lies below a dialog that has gone by then.
 */
export const pressBeside = (press: () => void): ViewProps => ({ onClick: press }) as ViewProps;
