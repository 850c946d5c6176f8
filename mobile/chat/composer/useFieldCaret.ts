import { type RefObject, useRef, useState } from "react";
import type { TextInput } from "react-native";
import { textField } from "../../../platform/textField";

export interface TextRange {
  readonly start: number;
  readonly end: number;
}

const START: TextRange = { start: 0, end: 0 };

/**
 * Where the caret of the field is. `watched` is redrawn with it, which only the search for mentions needs.
 */
export function useFieldCaret(field: RefObject<TextInput | null>, watch: boolean) {
  const current = useRef(START);
  const [watched, setWatched] = useState(START);
  const track = (range: TextRange) => {
    const { start, end } = current.current;
    if (range.start === start && range.end === end) return;
    current.current = { start: range.start, end: range.end };
    if (watch) setWatched(current.current);
  };
  const select = ({ start, end }: TextRange) => {
    if (field.current) textField.select(field.current, start, end);
  };
  return {
    current,
    watched,
    track,
    select,
    /** After a text was put in: a phone's field shows it from the next frame on. */
    moveTo(caret: number, focus = false) {
      const range = { start: caret, end: caret };
      track(range);
      // With keys the next letter may come before that.
      (textField.hasKeys() ? queueMicrotask : requestAnimationFrame)(() => {
        if (focus) field.current?.focus();
        select(range);
      });
    },
  };
}

export type FieldCaret = ReturnType<typeof useFieldCaret>;
