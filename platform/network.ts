import { addNetworkStateListener } from "expo-network";
import type { NetworkDoor } from "./doors";

export const network: NetworkDoor | undefined = {
  subscribe(listener) {
    const subscription = addNetworkStateListener(({ isConnected = true }) => listener(isConnected));
    return () => subscription.remove();
  },
};
