import { applicationId, nativeApplicationVersion } from "expo-application";
import { getLocales } from "expo-localization";
import { appState } from "./appState";
import type { DeviceFactsDoor } from "./doors";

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
  version: nativeApplicationVersion ?? "",
};

function readTags(): readonly string[] {
  return getLocales().map((locale) => locale.languageTag);
}
