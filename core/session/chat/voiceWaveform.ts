export const VOICE_WAVEFORM_BARS = 48;

/** The smallest level that is drawn at full height, so that silence stays flat. */
const MIN_PEAK = 0.01;

/** Level samples, 1 being full scale, as bars of 0 to 100 relative to the loudest. */
export function voiceWaveform(samples: readonly number[]): number[] {
  const edge = (bar: number) => Math.floor((bar * samples.length) / VOICE_WAVEFORM_BARS);
  const levels = Array.from({ length: VOICE_WAVEFORM_BARS }, (_, bar) =>
    rootMeanSquare(samples.slice(edge(bar), edge(bar + 1))),
  );
  const peak = Math.max(MIN_PEAK, ...levels);
  return levels.map((level) => Math.round(Math.min(1, level / peak) * 100));
}

function rootMeanSquare(samples: readonly number[]): number {
  if (samples.length === 0) return 0;
  let sum = 0;
  for (const sample of samples) sum += Number.isFinite(sample) ? Math.min(1, sample * sample) : 0;
  return Math.sqrt(sum / samples.length);
}
