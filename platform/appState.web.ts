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

/** An iPad calls itself a Macintosh, which has no touch screen. */
const isIphoneOrIpad =
  /iPhone|iPad|Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 0;

/** These put a hidden page to sleep: uploads wait there, instead of failing. Other browsers go on with them. */
export const uploadState: AppStateDoor = isIphoneOrIpad
  ? appState
  : { isActive: () => true, subscribe: () => () => undefined };

/** Where there is a mouse, a window stands beside others: only the one with the focus is being read. */
const isLookedAt = () =>
  isActive() && (document.hasFocus() || !matchMedia("(hover: hover)").matches);

export const attention: AppStateDoor = {
  isActive: isLookedAt,
  subscribe(listener) {
    const report = () => listener(isLookedAt());
    const unsubscribe = appState.subscribe(report);
    window.addEventListener("focus", report);
    window.addEventListener("blur", report);
    return () => {
      unsubscribe();
      window.removeEventListener("focus", report);
      window.removeEventListener("blur", report);
    };
  },
};
