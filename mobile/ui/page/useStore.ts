import { useSyncExternalStore } from "react";
import type { Store } from "../../../lib/subscribable";

type Observed = Pick<Store<unknown>, "subscribe">;

/**
 * The value of a store; draws the component anew when it changes. `read` takes a part of the store, or another
 * value that it tells of: it must give the same object until that changes. `subscribe` has to be bound.
 */
export function useStore<Value>(store: Store<Value>): Value;
export function useStore<Value>(store: Observed | undefined, read: () => Value): Value;
export function useStore<Value>(
  store: Store<Value> | Observed | undefined,
  read: () => Value = (store as Store<Value>).getSnapshot,
): Value {
  return useSyncExternalStore(store?.subscribe ?? subscribeToNothing, read);
}

const subscribeToNothing = () => () => undefined;
