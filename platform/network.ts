import {
  addNetworkStateListener,
  getNetworkStateAsync,
  type NetworkState,
  type NetworkStateType,
} from "expo-network";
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
    let last: NetworkState = {};
    const subscription = addNetworkStateListener((state) => {
      const { isConnected = true, type } = state;
      // Android also tells of every change of the signal's strength, and each report has the connection asked.
      const isNews =
        isConnected !== last.isConnected ||
        type !== last.type ||
        state.isInternetReachable !== last.isInternetReachable;
      if (!isNews) return;
      last = { ...state, isConnected };
      // Open connections stay on the network that they began on, which Android ends half a minute after a change.
      const hasMoved = kind !== undefined && type !== kind;
      kind = type;
      listener(isConnected && !hasMoved);
    });
    return () => subscription.remove();
  },
};
