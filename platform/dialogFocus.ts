import type { View } from "react-native";

/** A phone's screen reader keeps to the dialog by itself. Returns the function that ends it. */
export const holdFocus =
  (_dialog: View): (() => void) =>
  () =>
    undefined;
