import type { AppVisibilityDoor } from "./doors";

const isActive = () => document.visibilityState === "visible";

export const appState: AppVisibilityDoor = {
  isActive,
  isInBackground: () => !isActive(),
  subscribe(listener) {
    const report = () => listener(isActive());
    document.addEventListener("visibilitychange", report);
    return () => document.removeEventListener("visibilitychange", report);
  },
};
