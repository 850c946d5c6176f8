/** On a phone the finger that opened a menu presses nothing in it when it is lifted. */
export const ignoreHeldFinger = (): (() => void) => () => undefined;
