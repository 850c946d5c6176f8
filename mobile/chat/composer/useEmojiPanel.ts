import { type RefObject, useRef, useState } from "react";
import { Keyboard, type TextInput } from "react-native";
import { insertEmoji } from "../../../core/index";
import { textField } from "../../../platform/textField";
import type { NativeDraftStore } from "../state/NativeDraftStore";
import type { FieldCaret, TextRange } from "./useFieldCaret";

/** The emoji panel, which trades places with the keyboard. */
export function useEmojiPanel(
  drafts: NativeDraftStore,
  field: RefObject<TextInput | null>,
  caret: FieldCaret,
) {
  const [isOpen, setOpen] = useState(false);
  /** Where the next emoji goes: the panel takes the focus from the field. */
  const place = useRef<TextRange>(undefined);
  const dismissKeyboard = useRef(false);
  const keyboardHeight = useRef(0);
  const closesWithKeyboard = useRef(false);
  const isFocused = () => field.current?.isFocused() ?? false;
  const textEnd = () => {
    const end = drafts.getSnapshot().text.length;
    return { start: end, end };
  };
  return {
    isOpen,
    dismissKeyboard,
    close: () => setOpen(false),
    toggle() {
      if (isOpen) {
        setOpen(false);
        if (place.current) caret.select(place.current);
        return;
      }
      place.current = isFocused() ? caret.current.current : textEnd();
      closesWithKeyboard.current = false;
      dismissKeyboard.current =
        !textField.hasKeys() && (Keyboard.isVisible() || isFocused() || keyboardHeight.current > 0);
      setOpen(true);
    },
    insert(emoji: string) {
      const { start, end } = place.current ?? textEnd();
      const next = insertEmoji(drafts.getSnapshot().text, emoji, start, end);
      if (!next) return;
      place.current = { start: next.caret, end: next.caret };
      drafts.setText(next.text);
      caret.moveTo(next.caret);
    },
    /** The person moved the caret: with a keyboard of keys the field is used beside the panel. */
    fieldSelected(range: TextRange) {
      if (isOpen && isFocused()) place.current = range;
    },
    fieldFocused() {
      dismissKeyboard.current = false;
      closesWithKeyboard.current = isOpen;
    },
    /** The panel goes once the keyboard covers it. */
    keyboardMoved(height: number, settled: boolean) {
      keyboardHeight.current = height;
      if (!closesWithKeyboard.current || !settled || !isFocused()) return;
      closesWithKeyboard.current = false;
      setOpen(false);
    },
  };
}
