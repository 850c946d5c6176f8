import { type RefObject, useCallback, useEffect } from "react";
import type { TextInput } from "react-native";
import { textField } from "../../../platform/textField";

/**
 * With a keyboard of keys one types without pressing the field first: it has the focus whenever nothing lies over it
 * any more, also after a click elsewhere. Returns what gives it back. On a touch screen the keyboard would come up.
 */
export function useReadyField(field: RefObject<TextInput | null>, isFree: boolean): () => void {
  const makeReady = useCallback(() => {
    if (field.current && textField.hasKeys()) textField.focus(field.current);
  }, [field]);
  useEffect(() => {
    if (!isFree) return;
    makeReady();
    return textField.onStray(makeReady);
  }, [isFree, makeReady]);
  return useCallback(() => {
    if (field.current && textField.isLeftByKeys()) textField.focus(field.current);
    else makeReady();
  }, [field, makeReady]);
}
