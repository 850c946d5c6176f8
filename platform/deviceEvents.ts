import { DeviceEventEmitter } from "react-native";

/** Listens to what the app's own native side reports. */
export function onDeviceEvent(name: string, listener: (event: unknown) => void): () => void {
  const subscription = DeviceEventEmitter.addListener(name, listener);
  return () => subscription.remove();
}
