import { AppState } from "react-native";
import type { AppStateDoor } from "./doors";

export const appState: AppStateDoor = {
  isActive: () => AppState.currentState === "active",
  subscribe(listener) {
    const subscription = AppState.addEventListener("change", (state) =>
      listener(state === "active"),
    );
    return () => subscription.remove();
  },
};
