import Constants from "expo-constants";
import type { DeviceFactsDoor } from "./doors";

export const deviceFacts: DeviceFactsDoor = {
  localeTags: () => navigator.languages,
  subscribeLocales(listener) {
    addEventListener("languagechange", listener);
    return () => removeEventListener("languagechange", listener);
  },
  // The same build settings that name the Android app.
  applicationId: Constants.expoConfig?.android?.package ?? "",
  version: Constants.expoConfig?.version ?? "",
};
