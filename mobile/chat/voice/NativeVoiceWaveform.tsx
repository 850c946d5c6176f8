import { memo, useMemo } from "react";
import { StyleSheet } from "react-native";
import { cleanColor, svgUri } from "../../ui/icons/encodeSvg";
import { NativeImage } from "../../ui/icons/NativeImage";

export interface NativeVoiceWaveformProps {
  /** Up to 48 bars from 0 to 100. */
  readonly values: readonly number[];
  readonly color: string;
  readonly dim?: boolean;
}

const BARS = 48;
const LOWEST = 12;

/** The loudness of a whole voice message. */
export const NativeVoiceWaveform = memo(function NativeVoiceWaveform({
  values,
  color,
  dim = false,
}: NativeVoiceWaveformProps) {
  const source = useMemo(() => svgUri(waveMarkup(values, color)), [values, color]);
  return (
    <NativeImage source={source} fit="fill" memoryCache style={[styles.wave, dim && styles.dim]} />
  );
});

function waveMarkup(values: readonly number[], color: string): string {
  const bars = Array.from({ length: BARS }, (_, index) => {
    const height = Math.min(100, Math.max(LOWEST, values[index] ?? 0));
    return `M${4 * index + 2} 21V${(23 - 0.22 * height).toFixed(1)}`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="192" height="22" viewBox="0 0 192 22" preserveAspectRatio="none"><path d="${bars.join("")}" stroke="${cleanColor(color)}" stroke-width="3" stroke-linecap="round"/></svg>`;
}

const styles = StyleSheet.create({
  wave: { width: "100%", height: 22 },
  dim: { opacity: 0.3 },
});
