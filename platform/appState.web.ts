import type { AppStateDoor, AppVisibilityDoor } from "./doors";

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

/**
 * A browser goes on with them also while another tab is in front. An iPhone puts the page to sleep: there they wait,
 * instead of failing.
 */
export const uploadState: AppStateDoor = /iPhone/.test(navigator.userAgent)
  ? appState
  : { isActive: () => true, subscribe: () => () => undefined };
