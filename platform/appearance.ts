import { Appearance } from "react-native";
import type { AppearanceDoor } from "./doors";

export const appearance: AppearanceDoor = {
  isDark: {
    getSnapshot: () => Appearance.getColorScheme() === "dark",
    subscribe(listener) {
      const subscription = Appearance.addChangeListener(listener);
      return () => subscription.remove();
    },
  },
  override: (theme) => Appearance.setColorScheme(theme === "system" ? "unspecified" : theme),
};
