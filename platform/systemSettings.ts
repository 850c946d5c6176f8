import { Linking } from "react-native";
import type { SystemSettingsDoor } from "./doors";

export const systemSettings: SystemSettingsDoor = {
  openApp: () => Linking.openSettings(),
  openIntent: (action, extras = {}) =>
    Linking.sendIntent(
      action,
      Object.entries(extras).map(([key, value]) => ({ key, value })),
    ),
};
