export interface HoldActions {
  readonly press: () => void;
  readonly release: () => void;
  /** The button lost the focus: nothing will tell when the key is let go. */
  readonly lose: () => void;
}

/** What a button needs to be held with Space or Enter. */
export type HoldingKeys = (actions: HoldActions) => object;
