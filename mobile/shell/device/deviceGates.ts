import { useMemo, useSyncExternalStore } from "react";
import {
  type AccountLanguage,
  type LanguagePreference,
  resolveAccountLanguage,
} from "../../../core";
import { deviceFacts } from "../../../platform/deviceFacts";
import { nativeModule } from "../../../platform/nativeModule";
import { buildSettings } from "./buildSettings";
import { createDiagnosticLines } from "./diagnosticLines";

/** Whether this build may speak plain HTTP to servers nearby, and write diagnostic lines. */
export function allowsLocalTestServers(force = false): boolean {
  return (
    force ||
    buildSettings.isPreview ||
    nativeModule<{ localNotificationQa?: unknown }>("VelmarBackgroundOnline")
      ?.localNotificationQa === true
  );
}

export const { mediaSendTiming, recordingBoundary, avatarCacheDiagnostic } = createDiagnosticLines(
  () => allowsLocalTestServers(),
);

/** The interface language by the device's list of languages; follows that list. */
export function useSystemLanguage(preference: LanguagePreference = "system"): AccountLanguage {
  const tags = useSyncExternalStore(deviceFacts.subscribeLocales, deviceFacts.localeTags);
  return useMemo(() => resolveAccountLanguage(preference, tags), [preference, tags]);
}
