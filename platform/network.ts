import { addNetworkStateListener, getNetworkStateAsync, type NetworkStateType } from "expo-network";
import type { NetworkDoor } from "./doors";

export const network: NetworkDoor | undefined = {
  subscribe(listener) {
    let kind: NetworkStateType | undefined;
    getNetworkStateAsync().then(
      ({ type }) => {
        kind ??= type;
      },
      // The first change is taken for none then.
      () => undefined,
    );
    const subscription = addNetworkStateListener(({ isConnected = true, type }) => {
      // Open connections stay on the network that they began on, which Android ends half a minute after a change.
      const hasMoved = kind !== undefined && type !== kind;
      kind = type;
      listener(isConnected && !hasMoved);
    });
    return () => subscription.remove();
  },
};
