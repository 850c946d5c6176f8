import type { Store } from "../lib/subscribable";
import type { StorageTrouble } from "./doors";

/** A phone stores, or the call that was to store fails. */
export const storageTrouble: Store<StorageTrouble | undefined> = {
  getSnapshot: () => undefined,
  subscribe: () => () => undefined,
};
