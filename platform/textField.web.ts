import type { TextInput } from "react-native";
import type { TextFieldDoor } from "./textFieldDoor";

/** In a browser the component hands out its element. */
const elementOf = (field: TextInput) => field as unknown as HTMLTextAreaElement;

export const textField: TextFieldDoor = {
  select: (field, start, end) => elementOf(field).setSelectionRange(start, end),
  fitHeight(field) {
    const { style } = elementOf(field);
    // Its own height would keep it from shrinking.
    style.height = "0";
    style.height = `${elementOf(field).scrollHeight}px`;
  },
};
