import { useEffect, useMemo, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import {
  Gesture,
  GestureDetector,
  type GestureType,
  PointerType,
} from "react-native-gesture-handler";
import Animated, {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { onKeys } from "../../../platform/keys";
import { useLocale } from "../../i18n/LocaleContext";
import { useLatest } from "../page/useLatest";
import { useTheme } from "./ThemeContext";
import { wallpaperDimmingAt } from "./wallpaperGeometry";

export interface WallpaperDimmingSliderProps {
  /** Percent; follows the finger. */
  readonly live: SharedValue<number>;
  /** The stored percentage, which an interrupted drag returns to. */
  readonly saved: number;
  readonly disabled: boolean;
  /** The gesture of the scroll view around the slider, which waits for a drag to fail. */
  readonly scroll?: GestureType | undefined;
  readonly commit: (percent: number) => void;
}

const THUMB = 24;
const STEP = 5;

export function WallpaperDimmingSlider({
  live,
  saved,
  disabled,
  scroll,
  commit,
}: WallpaperDimmingSliderProps) {
  const theme = useTheme();
  const { choose, rowDirection } = useLocale();
  const [shown, setShown] = useState(saved);
  useAnimatedReaction(
    () => live.value,
    (percent) => scheduleOnRN(setShown, percent),
  );
  const width = useSharedValue(0);
  const dragging = useSharedValue(false);
  const newestCommit = useLatest(commit);
  const save = useMemo(() => (percent: number) => newestCommit.current(percent), [newestCommit]);

  useEffect(
    () => () => {
      if (!dragging.value) return;
      dragging.value = false;
      live.value = saved;
    },
    [live, saved, dragging],
  );

  const gesture = useMemo(() => {
    const drag = Gesture.Pan()
      .enabled(!disabled)
      .activeOffsetX([-4, 4])
      .failOffsetY([-8, 8])
      .onStart(({ x }) => {
        dragging.value = true;
        live.value = wallpaperDimmingAt(x, width.value);
      })
      .onUpdate(({ x }) => {
        live.value = wallpaperDimmingAt(x, width.value);
      })
      .onEnd(({ x }, completed) => {
        if (!completed) return;
        dragging.value = false;
        live.value = wallpaperDimmingAt(x, width.value);
        scheduleOnRN(save, live.value);
      })
      .onFinalize(() => {
        if (dragging.value) live.value = saved;
        dragging.value = false;
      });
    const tap = Gesture.Tap()
      .enabled(!disabled)
      .maxDistance(8)
      .onEnd(({ x, pointerType }, completed) => {
        // Enter and space count as taps on the middle.
        if (!completed || pointerType === PointerType.KEY) return;
        live.value = wallpaperDimmingAt(x, width.value);
        scheduleOnRN(save, live.value);
      });
    if (scroll) {
      drag.blocksExternalGesture(scroll);
      tap.blocksExternalGesture(scroll);
    }
    return Gesture.Race(drag, tap);
  }, [disabled, scroll, saved, live, width, dragging, save]);

  const step = (change: number) => {
    if (disabled) return;
    const percent = Math.min(100, Math.max(0, live.value + change));
    live.value = percent;
    save(percent);
  };
  const more = () => step(STEP);
  const less = () => step(-STEP);

  const fill = useAnimatedStyle(() => ({
    width: (Math.max(0, width.value - THUMB) * live.value) / 100,
  }));
  const thumb = useAnimatedStyle(() => ({
    transform: [{ translateX: (Math.max(0, width.value - THUMB) * live.value) / 100 }],
  }));
  const label = choose("调暗壁纸", "Dim wallpaper");
  return (
    <View>
      <View aria-hidden style={[styles.texts, { flexDirection: rowDirection }]}>
        <Text style={[styles.label, { color: theme.text }]}>{label}</Text>
        <Text style={[styles.value, { color: theme.secondary }]}>{`${shown}%`}</Text>
      </View>
      <GestureDetector gesture={gesture} touchAction="pan-y">
        <View
          accessible
          role="slider"
          tabIndex={disabled ? -1 : 0}
          aria-label={label}
          aria-disabled={disabled}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={shown}
          aria-valuetext={`${shown}%`}
          accessibilityActions={[{ name: "increment" }, { name: "decrement" }]}
          onAccessibilityAction={({ nativeEvent }) =>
            nativeEvent.actionName === "increment" ? more() : less()
          }
          {...onKeys({ ArrowRight: more, ArrowUp: more, ArrowLeft: less, ArrowDown: less })}
          onLayout={({ nativeEvent }) => {
            width.value = nativeEvent.layout.width;
          }}
          style={[styles.area, disabled && styles.disabled]}
        >
          <View style={[styles.track, { backgroundColor: theme.line }]} />
          <Animated.View style={[styles.fill, { backgroundColor: theme.accent }, fill]} />
          <Animated.View
            style={[
              styles.thumb,
              { backgroundColor: theme.accent, borderColor: theme.iconInk },
              thumb,
            ]}
          />
        </View>
      </GestureDetector>
    </View>
  );
}

const styles = StyleSheet.create({
  texts: { justifyContent: "space-between", alignItems: "center" },
  label: { fontSize: 16, lineHeight: 22 },
  value: { fontSize: 16, lineHeight: 22, fontVariant: ["tabular-nums"] },
  area: { minHeight: 48, justifyContent: "center", direction: "ltr" },
  disabled: { opacity: 0.5 },
  track: { marginHorizontal: THUMB / 2, height: 4, borderRadius: 2 },
  fill: { position: "absolute", left: THUMB / 2, height: 4, borderRadius: 2 },
  thumb: {
    position: "absolute",
    top: 12,
    left: 0,
    width: THUMB,
    height: THUMB,
    borderRadius: THUMB / 2,
    borderWidth: 1,
  },
});
