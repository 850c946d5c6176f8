import { nativeModule } from "../../../platform/nativeModule";
import { buildSettings } from "./buildSettings";

/** Whether this build may speak plain HTTP to servers nearby, and write diagnostic lines. */
export function allowsLocalTestServers(force = false): boolean {
  return (
    force ||
    buildSettings.isPreview ||
    nativeModule<{ localNotificationQa?: unknown }>("VelmarBackgroundOnline")
      ?.localNotificationQa === true
  );
}

/** `start` is a reading of the high-resolution clock. */
export function mediaSendTiming(stage: string, start: number): void {
  const elapsed = performance.now() - start;
  if (!allowsLocalTestServers() || !Number.isFinite(elapsed) || elapsed < 0) return;
  writeLine("media timing", { stage, durationMs: Math.round(elapsed) });
}

export function recordingBoundary(stage: string): void {
  const monotonicMs = performance.now();
  if (allowsLocalTestServers() && Number.isFinite(monotonicMs)) {
    writeLine("recording boundary", { stage, monotonicMs });
  }
}

export function avatarCacheDiagnostic(
  stage: string,
  details: () => Readonly<Record<string, unknown>>,
): void {
  if (stage === "failure" && allowsLocalTestServers()) {
    writeLine("avatar cache", { stage, ...details() });
  }
}

/** In the console of test builds: a tag and a record. */
function writeLine(tag: string, record: Readonly<Record<string, unknown>>): void {
  console.info(`[Velmar ${tag}] ${JSON.stringify({ ...record, at: Date.now() })}`);
}
