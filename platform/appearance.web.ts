import type { AppearanceDoor } from "./doors";

const darkScheme = matchMedia("(prefers-color-scheme: dark)");

export const appearance: AppearanceDoor = {
  isDark: {
    getSnapshot: () => darkScheme.matches,
    subscribe(listener) {
      darkScheme.addEventListener("change", listener);
      return () => darkScheme.removeEventListener("change", listener);
    },
  },
  override(theme) {
    document.documentElement.style.colorScheme = theme === "system" ? "light dark" : theme;
  },
};
