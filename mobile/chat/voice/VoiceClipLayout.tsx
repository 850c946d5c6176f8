import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { clockText } from "./voiceClock";

export interface VoiceClipLayoutProps {
  readonly control: ReactNode;
  /** The waveform. */
  readonly children: ReactNode;
  readonly footer: ReactNode;
  readonly seconds: number;
  /** Shown behind the seconds. */
  readonly total?: number | undefined;
  /** Puts the waveform and the line below it together otherwise. */
  readonly renderTrack?: ((waveform: ReactNode, details: ReactNode) => ReactNode) | undefined;
  readonly color: string;
  readonly loading: boolean;
}

/** The control of a voice message beside its waveform, time and receipt. */
export function VoiceClipLayout(props: VoiceClipLayoutProps) {
  const { control, children, footer, seconds, total, renderTrack, color, loading } = props;
  const { rowDirection } = useLocale();
  const time = [seconds, total].flatMap((value) => (value === undefined ? [] : clockText(value)));
  const waveform = <View style={voiceClipStyles.waveform}>{children}</View>;
  const details = (
    <View style={[voiceClipStyles.details, { flexDirection: rowDirection }]}>
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.8}
        style={[voiceClipStyles.time, { color }]}
      >
        {time.join(" / ") + (loading ? "…" : "")}
      </Text>
      {footer}
    </View>
  );
  return (
    <View style={[voiceClipStyles.clip, { flexDirection: rowDirection }]}>
      {control}
      <View style={voiceClipStyles.column}>
        {renderTrack ? (
          renderTrack(waveform, details)
        ) : (
          <>
            {waveform}
            {details}
          </>
        )}
      </View>
    </View>
  );
}

export const voiceClipStyles = StyleSheet.create({
  clip: { minHeight: 50, alignItems: "center", gap: 10 },
  column: { flex: 1, minWidth: 0, gap: 4 },
  waveform: { height: 22 },
  // A narrow bubble has them below each other.
  details: {
    flexWrap: "wrap",
    alignItems: "center",
    justifyContent: "space-between",
    columnGap: 8,
  },
  time: {
    flexShrink: 1,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: "600",
    fontVariant: ["tabular-nums"],
  },
});
