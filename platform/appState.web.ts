import type { AppStateDoor } from "./doors";

const isActive = () => document.visibilityState === "visible";

export const appState: AppStateDoor = {
  isActive,
  subscribe(listener) {
    const report = () => listener(isActive());
    document.addEventListener("visibilitychange", report);
    return () => document.removeEventListener("visibilitychange", report);
  },
};
