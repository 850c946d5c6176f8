import { type RefObject, useEffect, useRef } from "react";
import type { View } from "react-native";
import { holdFocus } from "../../../platform/dialogFocus";

/** For a dialog that lies in the page: while it is there, the keyboard's focus stays within its view. */
export function useDialogFocus(): RefObject<View | null> {
  const dialog = useRef<View>(null);
  // It ends after the dialog has gone and before another one begins, which then gives the focus back as well.
  useEffect(() => {
    return dialog.current ? holdFocus(dialog.current) : undefined;
  }, []);
  return dialog;
}
