import type { TextInput } from "react-native";

/** What a text field does that its component does not offer everywhere. */
export interface TextFieldDoor {
  /** Does not focus the field. */
  readonly select: (field: TextInput, start: number, end: number) => void;
  /** Makes a field of several lines as high as its text; its style sets the bounds. */
  readonly fitHeight: (field: TextInput) => void;
}
