import type { TextInput } from "react-native";

/** What a text field does that its component does not offer everywhere. */
export interface TextFieldDoor {
  /** Does not focus the field. */
  readonly select: (field: TextInput, start: number, end: number) => void;
  /** The size of its letters, for a size that the person has chosen. */
  readonly letterSize: (chosen: number) => number;
  /** Makes a field of several lines as high as its text; its style sets the bounds. */
  readonly fitHeight: (field: TextInput) => void;
  /** Makes the letters of its hint small enough for one line. */
  readonly fitHint: (field: TextInput) => void;
  /** Does not move the page, which may still be coming in. */
  readonly focus: (field: TextInput) => void;
  /** People have a mouse and a keyboard of keys, which covers nothing. */
  readonly hasKeys: () => boolean;
  /** Tells of a click that took the focus elsewhere, and of a letter that no field will get. Returns what ends this. */
  readonly onStray: (listener: () => void) => () => void;
  /** Keys have moved the focus from it to a button, also where there is a touch screen. */
  readonly isLeftByKeys: () => boolean;
  /** For a field of several lines: Enter submits its text where there are keys, Shift and Enter break the line. */
  readonly submitKeys: (submit: () => void) => object;
}
