/** On a phone a press on a button leaves the keyboard where it is. */
export const keepsFieldFocus: object = {};
