import { type ReactNode, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { onKeys } from "../../../platform/keys";
import { useLatest } from "../../ui/page/useLatest";

export interface PlaybackProgressProps {
  /** The part that was played, from 0 to 1; given for the clip in the player only. */
  readonly progress?: SharedValue<number> | undefined;
  readonly enabled: boolean;
  readonly seconds: number;
  /** In seconds. */
  readonly duration: number;
  readonly label: string;
  readonly onSeek: (fraction: number) => void;
  /** The waveform. */
  readonly children: ReactNode;
  readonly footer: ReactNode;
}

const STEP_SECONDS = 5;
const NO_PREVIEW = -1;

/** A waveform that fills up as its clip plays, and that a finger can move along. */
export function PlaybackProgress(props: PlaybackProgressProps) {
  const { progress, enabled, seconds, duration, label, onSeek, children, footer } = props;
  const width = useSharedValue(0);
  /** Where the finger is, while there is one. */
  const preview = useSharedValue(NO_PREVIEW);
  const latest = useLatest(onSeek);

  const drag = useMemo(() => {
    const seek = (fraction: number) => latest.current(fraction);
    const fractionAt = (x: number) => {
      "worklet";
      return Math.min(1, Math.max(0, x / Math.max(1, width.value)));
    };
    return Gesture.Pan()
      .enabled(enabled)
      .activeOffsetX([-5, 5])
      .failOffsetY([-8, 8])
      .onStart(({ x }) => {
        preview.value = fractionAt(x);
      })
      .onUpdate(({ x }) => {
        preview.value = fractionAt(x);
      })
      .onEnd(({ x }, succeeded) => {
        if (!succeeded || width.value <= 0) return;
        if (progress) progress.value = fractionAt(x);
        scheduleOnRN(seek, fractionAt(x));
      })
      .onFinalize(() => {
        preview.value = NO_PREVIEW;
      });
  }, [enabled, progress, width, preview, latest]);

  // A style follows the values that it names itself, not those that a function called there reads.
  const hidden = useDerivedValue(() => {
    const shown = preview.value === NO_PREVIEW ? (progress?.value ?? 0) : preview.value;
    return 100 * (1 - shown);
  });
  // The window moves over a wave that stands still: nothing has to be laid out anew.
  const window = useAnimatedStyle(() => ({ transform: [{ translateX: `${-hidden.value}%` }] }));
  const wave = useAnimatedStyle(() => ({ transform: [{ translateX: `${hidden.value}%` }] }));

  const step = (by: number) => {
    if (enabled && duration > 0) onSeek(Math.min(1, Math.max(0, (seconds + by) / duration)));
  };
  const forwards = () => step(STEP_SECONDS);
  const back = () => step(-STEP_SECONDS);
  const end = Math.ceil(duration);
  return (
    <>
      <GestureDetector gesture={drag} touchAction="pan-y">
        <View
          accessible
          role="slider"
          tabIndex={enabled ? 0 : -1}
          aria-label={label}
          aria-disabled={!enabled}
          aria-valuemin={0}
          aria-valuemax={end}
          aria-valuenow={Math.min(Math.floor(seconds), end)}
          accessibilityActions={[{ name: "increment" }, { name: "decrement" }]}
          onAccessibilityAction={({ nativeEvent }) =>
            nativeEvent.actionName === "increment" ? forwards() : back()
          }
          {...onKeys({ ArrowRight: forwards, ArrowUp: forwards, ArrowLeft: back, ArrowDown: back })}
          onLayout={({ nativeEvent }) => {
            width.value = nativeEvent.layout.width;
          }}
          style={styles.track}
        >
          <View style={styles.rest}>{children}</View>
          <Animated.View style={[styles.window, window]}>
            <Animated.View style={wave}>{children}</Animated.View>
          </Animated.View>
        </View>
      </GestureDetector>
      {footer}
    </>
  );
}

const styles = StyleSheet.create({
  track: { overflow: "hidden" },
  rest: { opacity: 0.3 },
  window: { ...StyleSheet.absoluteFill, overflow: "hidden" },
});
