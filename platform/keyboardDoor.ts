export interface KeyboardDoor {
  /** The height that the keyboard covers at the bottom of the window; 0 while it is hidden. */
  readonly height: () => number;
  /** The height of the window without regard to the keyboard, from the one that the toolkit tells. */
  readonly windowHeight: (told: number) => number;
  /** Reports every change; `settled` once the keyboard rests at that height. Returns the function that ends it. */
  readonly subscribe: (listener: (height: number, settled: boolean) => void) => () => void;
}
