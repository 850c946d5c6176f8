import { useEffect } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { FittedText } from "../../../platform/FittedText";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { GlassMaterial } from "../../ui/theme/GlassMaterial";
import { decoration } from "../../ui/theme/hidden";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import { useTheme } from "../../ui/theme/ThemeContext";
import { NativeRecordingWaveform } from "./NativeRecordingWaveform";
import { clockText } from "./voiceClock";

export interface VoicePillProps {
  /** Both while it is open. */
  readonly width: number;
  readonly height: number;
  readonly active: boolean;
  readonly hint: string;
  readonly cancelling: boolean;
  /** In milliseconds. */
  readonly elapsed: number;
  readonly levels: readonly number[];
}

const SIZE = 44;
const OPENING_MS = 180;

/** The round microphone, which opens over the text field while it records. */
export function VoicePill(props: VoicePillProps) {
  const { width, height, active, hint, cancelling, elapsed, levels } = props;
  const theme = useTheme();
  const { rtl, rowDirection, textAlign } = useLocale();
  const { reduceMotion } = useReducedEffects();
  const opening = useSharedValue(0);
  useEffect(() => {
    const end = active ? 1 : 0;
    opening.value = reduceMotion ? end : withTiming(end, { duration: OPENING_MS });
  }, [active, reduceMotion, opening]);

  const way = (width - SIZE) * (rtl ? -1 : 1);
  const slide = useAnimatedStyle(() => ({
    transform: [{ translateX: (1 - opening.value) * way }],
  }));
  const fade = useAnimatedStyle(() => ({ opacity: opening.value }));

  if (!active) {
    return (
      <View style={[styles.pill, styles.round]}>
        <GlassMaterial liquid radius={SIZE / 2} />
        <NativeIcon name="mic" size={22} color={theme.text} />
      </View>
    );
  }
  const color = cancelling ? theme.danger : theme.accentText;
  return (
    <View style={[styles.pill, { width, height }]}>
      <Animated.View
        style={[
          styles.bar,
          { backgroundColor: theme.field, borderColor: cancelling ? theme.danger : theme.line },
          slide,
        ]}
      />
      {/* The button says the hint. Its seconds would be read out into the recording. */}
      <Animated.View
        {...decoration}
        style={[styles.content, { flexDirection: rowDirection }, fade]}
      >
        <FittedText
          numberOfLines={2}
          adjustsFontSizeToFit
          minimumFontScale={0.75}
          wraps
          smallest={0.75}
          style={[styles.hint, { color: cancelling ? theme.danger : theme.text, textAlign }]}
        >
          {hint}
        </FittedText>
        <NativeRecordingWaveform
          levels={levels}
          waveColor={color}
          mirrored={rtl}
          animated={!reduceMotion}
        />
        <Text style={[styles.timer, { color }]}>{clockText(elapsed / 1000)}</Text>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: { borderRadius: SIZE / 2, overflow: "hidden", pointerEvents: "none" },
  round: { width: SIZE, height: SIZE, alignItems: "center", justifyContent: "center" },
  bar: { ...StyleSheet.absoluteFill, borderRadius: SIZE / 2, borderWidth: 1 },
  content: {
    position: "absolute",
    top: 0,
    right: 14,
    bottom: 0,
    left: 14,
    alignItems: "center",
    gap: 8,
  },
  hint: { flexShrink: 1, maxWidth: "62%", fontSize: 13, lineHeight: 16 },
  timer: { flexShrink: 0, fontSize: 14, fontVariant: ["tabular-nums"] },
});
