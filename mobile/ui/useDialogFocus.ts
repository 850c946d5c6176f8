import { type RefObject, useLayoutEffect, useRef } from "react";
import type { View } from "react-native";
import { holdFocus } from "../../platform/dialogFocus";

/** For a dialog that lies in the page: while it is there, the keyboard's focus stays within its view. */
export function useDialogFocus(): RefObject<View | null> {
  const dialog = useRef<View>(null);
  useLayoutEffect(() => (dialog.current ? holdFocus(dialog.current) : undefined), []);
  return dialog;
}
