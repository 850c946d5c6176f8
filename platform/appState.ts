import { AppState } from "react-native";
import type { AppVisibilityDoor } from "./doors";

export const appState: AppVisibilityDoor = {
  isActive: () => AppState.currentState === "active",
  isInBackground: () => AppState.currentState === "background",
  subscribe(listener) {
    const subscription = AppState.addEventListener("change", (state) =>
      listener(state === "active"),
    );
    return () => subscription.remove();
  },
};
