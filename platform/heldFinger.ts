/** On a phone the finger that made something appear presses nothing there when it is lifted. */
export const ignoreHeldFinger = (): (() => void) => () => undefined;
