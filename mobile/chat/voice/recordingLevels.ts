export const RECORDING_BAR_COUNT = 40;

const SILENT = 0.12;
const SILENT_DB = -60;

export const silentWaveform: readonly number[] = Array.from(
  { length: RECORDING_BAR_COUNT },
  () => SILENT,
);

/** Takes in the newest loudness, in decibels. A list that would look the same stays the same object. */
export function advanceWaveform(
  levels: readonly number[],
  metering: number | undefined,
): readonly number[] {
  const decibels = metering !== undefined && Number.isFinite(metering) ? metering : SILENT_DB;
  const loudness = Math.min(1, Math.max(0, (decibels - SILENT_DB) / -SILENT_DB));
  const level = SILENT + (1 - SILENT) * loudness;
  return levels.every((old) => old === level) ? levels : [...levels.slice(1), level];
}
