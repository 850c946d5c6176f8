interface WindowSize {
  readonly width: number;
  readonly height: number;
}

/** Of the field with one line of text, and of what lies over it. */
export const fieldHeight = (messageSize: number): number => Math.max(44, messageSize + 26);

/** How long a panel of the composer takes to come or go. */
export const KEYBOARD_ANIMATION_MS = 250;

/** The height of a panel that takes the keyboard's place: the keyboard's own, when it is known. */
export function selectionFrameHeight(window: WindowSize, keyboardHeight?: number): number {
  if (keyboardHeight && keyboardHeight < window.height) return keyboardHeight;
  return Math.round(
    window.height > window.width
      ? Math.min(360, 0.4 * window.height)
      : Math.min(260, 0.52 * window.height),
  );
}

/** What keyboard and panel cover together. */
export const inputAreaHeight = (keyboard: number, panel: number, stacked: boolean): number =>
  stacked ? keyboard + panel : Math.max(keyboard, panel);
