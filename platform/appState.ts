import { AppState } from "react-native";
import type { AppStateDoor, AppVisibilityDoor } from "./doors";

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

/** Whether uploads may go on. */
export const uploadState: AppStateDoor = appState;

/** Whether the person is looking at the app. */
export const attention: AppStateDoor = appState;
