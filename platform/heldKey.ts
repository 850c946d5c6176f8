import type { HoldingKeys } from "./heldKeyDoor";

/** A phone's button is held with a finger. */
export const heldWithKeys: HoldingKeys = () => ({});
