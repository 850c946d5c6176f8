/** On a phone a press on a button leaves the keyboard where it is. */
export const keepsFieldFocus: object = {};

/** After the page has become lower; a phone's lists do so by themselves. */
export const keepFieldInSight = (): void => undefined;
