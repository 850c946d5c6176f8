import type { TextFieldDoor } from "./textFieldDoor";

export const textField: TextFieldDoor = {
  select: (field, start, end) => field.setSelection(start, end),
  letterSize: (chosen) => chosen,
  // It grows by itself.
  fitHeight: () => undefined,
  // It may take two lines.
  fitHint: () => undefined,
  focus: (field) => field.focus(),
  hasKeys: () => false,
  onStray: () => () => undefined,
  isLeftByKeys: () => false,
  submitKeys: () => ({}),
};
