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
