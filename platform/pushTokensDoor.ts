/** The device's own push service, as the system offers it; absent in a browser. What it tells is unchecked. */
export interface PushTokensDoor {
  readonly read: () => Promise<unknown>;
  /** Tells every new token. */
  readonly subscribe: (listener: (token: unknown) => void) => { readonly remove: () => void };
  /** Tells every notification that arrives while the app runs. */
  readonly onReceived: (listener: (notification: unknown) => void) => {
    readonly remove: () => void;
  };
}
