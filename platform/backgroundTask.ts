import { AppRegistry } from "react-native";

/**
 * Lets the app's service keep timers running in the background: React Native stops them there unless a task runs. The
 * service starts this one by its name, and ends it: by itself it has no end.
 */
export function registerBackgroundTask(): void {
  AppRegistry.registerHeadlessTask("VelmarBackgroundOnline", () => () => new Promise(() => {}));
}
