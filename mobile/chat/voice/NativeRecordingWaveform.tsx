import { useLayoutEffect, useState } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { Strokes } from "../../../platform/Strokes";

export interface NativeRecordingWaveformProps {
  /** From 0 to 1, the newest last. */
  readonly levels: readonly number[];
  readonly waveColor: string;
  /** The newest stands on the left. */
  readonly mirrored: boolean;
  /** The bars glide along instead of jumping. */
  readonly animated: boolean;
  readonly style?: StyleProp<ViewStyle>;
}

const HEIGHT = 26;
const BAR = 2.5;
const STEP = 4.5;
/** Between two levels. */
const STEP_MS = 100;

/** The loudness of the last seconds, as bars that come in beside the timer. As many are drawn as there is room for. */
export function NativeRecordingWaveform(props: NativeRecordingWaveformProps) {
  const { levels, waveColor, mirrored, animated, style } = props;
  const [width, setWidth] = useState(0);
  const shift = useSharedValue(0);
  // Every new list is one bar further on.
  useLayoutEffect(() => {
    if (!animated) return;
    shift.value = STEP;
    shift.value = withTiming(0, { duration: STEP_MS, easing: Easing.linear });
  }, [levels, animated, shift]);
  const moving = useAnimatedStyle(() => ({ transform: [{ translateX: shift.value }] }));
  return (
    <View
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      style={[styles.box, mirrored && styles.mirrored, style]}
    >
      <Animated.View style={[styles.bars, moving]}>
        <Strokes
          path={barsPath(levels, width)}
          width={width}
          height={HEIGHT}
          color={waveColor}
          thickness={BAR}
        />
      </Animated.View>
    </View>
  );
}

/** From the newest on the right edge to the last that can be seen. */
function barsPath(levels: readonly number[], width: number): string {
  return levels
    .map((level, index) => {
      const x = width - BAR / 2 - (levels.length - 1 - index) * STEP;
      const half = (level * (HEIGHT - BAR)) / 2;
      const [top, bottom] = [HEIGHT / 2 - half, HEIGHT / 2 + half].map((y) => y.toFixed(1));
      return x > -STEP ? `M${x.toFixed(1)} ${top}V${bottom}` : "";
    })
    .join("");
}

const styles = StyleSheet.create({
  box: { flex: 1, minWidth: 24, height: HEIGHT, overflow: "hidden" },
  mirrored: { transform: [{ scaleX: -1 }] },
  bars: StyleSheet.absoluteFill,
});
