import Constants from "expo-constants";
import type { DeviceFactsDoor } from "./doors";

// The browser may give another list at every question.
let tags = navigator.languages;

export const deviceFacts: DeviceFactsDoor = {
  locales: {
    getSnapshot: () => tags,
    subscribe(listener) {
      const report = () => {
        tags = navigator.languages;
        listener();
      };
      addEventListener("languagechange", report);
      return () => removeEventListener("languagechange", report);
    },
  },
  // The same build settings that name the Android app.
  applicationId: Constants.expoConfig?.android?.package ?? "",
  applicationName: Constants.expoConfig?.name ?? "",
  version: Constants.expoConfig?.version ?? "",
  phone: undefined,
};
