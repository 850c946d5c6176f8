/** Lines in the console of test builds, each a tag and a record; other builds write none. */
export function createDiagnosticLines(
  enabled: () => boolean,
  write: (line: string) => void = console.info,
) {
  const line = (tag: string, record: Readonly<Record<string, unknown>>) =>
    write(`[Velmar ${tag}] ${JSON.stringify({ ...record, at: Date.now() })}`);

  return {
    /** `start` is a reading of the high-resolution clock. */
    mediaSendTiming(stage: string, start: number): void {
      const elapsed = performance.now() - start;
      if (!enabled() || !Number.isFinite(elapsed) || elapsed < 0) return;
      line("media timing", { stage, durationMs: Math.round(elapsed) });
    },

    recordingBoundary(stage: string): void {
      const monotonicMs = performance.now();
      if (enabled() && Number.isFinite(monotonicMs)) {
        line("recording boundary", { stage, monotonicMs });
      }
    },

    avatarCacheDiagnostic(stage: string, details: () => Readonly<Record<string, unknown>>): void {
      if (stage === "failure" && enabled()) line("avatar cache", { stage, ...details() });
    },
  };
}
