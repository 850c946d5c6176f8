import { useMemo } from "react";
import { Gesture, type PanGesture } from "react-native-gesture-handler";
import {
  Extrapolation,
  interpolate,
  type SharedValue,
  useAnimatedStyle,
} from "react-native-reanimated";
import { CLOSING_DISTANCE, endSwipe } from "./swipeToClose";

const START = 18;
const SIDEWAYS = 24;
const FLING_VELOCITY = 750;

/** Pulls the content of the viewer down until it closes. */
export function useSwipeToClose(
  offset: SharedValue<number>,
  enabled: boolean,
  close: () => void,
): PanGesture {
  return useMemo(
    () =>
      Gesture.Pan()
        .enabled(enabled)
        .activeOffsetY(START)
        .failOffsetX([-SIDEWAYS, SIDEWAYS])
        .onUpdate(({ translationY }) => {
          offset.value = Math.max(0, translationY);
        })
        .onEnd(({ translationY, velocityY }, completed) => {
          const closes = translationY > CLOSING_DISTANCE || velocityY > FLING_VELOCITY;
          endSwipe(offset, completed && closes, close);
        }),
    [offset, enabled, close],
  );
}

/** How the viewer gives way to the page below while its content is pulled down. */
export function useSwipeStyles(offset: SharedValue<number>) {
  const backdrop = useAnimatedStyle(() => ({ opacity: along(offset.value, 260, 0.15) }));
  const bars = useAnimatedStyle(() => ({ opacity: along(offset.value, 140, 0) }));
  const content = useAnimatedStyle(() => ({
    transform: [{ translateY: offset.value }, { scale: along(offset.value, 320, 0.9) }],
  }));
  return { backdrop, bars, content };
}

/** From 1 at rest to the given value at the distance. */
function along(offset: number, distance: number, end: number): number {
  "worklet";
  return interpolate(offset, [0, distance], [1, end], Extrapolation.CLAMP);
}
