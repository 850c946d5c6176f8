import { applicationId, applicationName, nativeApplicationVersion } from "expo-application";
import { getLocales } from "expo-localization";
import { Platform } from "react-native";
import { appState } from "./appState";
import type { DeviceFactsDoor, PhoneFacts } from "./doors";

let tags = readTags();

export const deviceFacts: DeviceFactsDoor = {
  locales: {
    getSnapshot: () => tags,
    /** Languages change in the system's settings: they are read again when the person comes back. */
    subscribe: (listener) =>
      appState.subscribe((active) => {
        if (!active) return;
        const next = readTags();
        if (next.join() === tags.join()) return;
        tags = next;
        listener();
      }),
  },
  applicationId: applicationId ?? "",
  applicationName: applicationName ?? "",
  version: nativeApplicationVersion ?? "",
  phone: phoneFacts(),
};

function phoneFacts(): PhoneFacts | undefined {
  if (Platform.OS !== "android") return undefined;
  const { Version, Manufacturer, Brand } = Platform.constants;
  return { apiLevel: Version, manufacturer: Manufacturer, brand: Brand };
}

function readTags(): readonly string[] {
  return getLocales().map((locale) => locale.languageTag);
}
