import { useEffect, useMemo, useRef } from "react";
import { Keyboard, useWindowDimensions } from "react-native";
import {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { useLatest } from "../ui/page/useLatest";
import { useReducedEffects } from "../ui/theme/reducedEffects";
import { reopened, sheetDragGesture } from "./sheetDragGesture";

const OPENING = { duration: 230, easing: Easing.out(Easing.cubic) };
const CLOSING = { duration: 170, easing: Easing.in(Easing.cubic) };

/** Moves a bottom sheet in and out and lets a finger pull it down. `busy` holds it where it is. */
export function useSheetMotion(busy: boolean, onClosed: () => void) {
  const { height } = useWindowDimensions();
  const { reduceMotion } = useReducedEffects();
  const progress = useSharedValue(0);
  const start = useSharedValue(1);
  const dragging = useSharedValue(false);
  const locked = useSharedValue(false);
  const isClosing = useRef(false);
  const completion = useRef<() => void>(undefined);

  // A sheet that is taken away while it closes completes nothing.
  useEffect(
    () => () => {
      completion.current = undefined;
      cancelAnimation(progress);
    },
    [progress],
  );

  const show = () => {
    if (isClosing.current) return;
    progress.value = reduceMotion ? 1 : withTiming(1, OPENING);
  };
  const complete = () => {
    completion.current?.();
    completion.current = undefined;
  };
  /** Closes the sheet, once, and then calls back. */
  const finish = (then: () => void) => {
    if (isClosing.current) return;
    isClosing.current = true;
    locked.value = true;
    completion.current = then;
    Keyboard.dismiss();
    if (reduceMotion) {
      progress.value = 0;
      complete();
      return;
    }
    progress.value = withTiming(0, CLOSING, (finished) => {
      if (finished) scheduleOnRN(complete);
    });
  };
  const dismiss = () => {
    if (!busy) finish(onClosed);
  };
  const dismissDragged = useLatest(() => {
    if (busy && !isClosing.current) progress.value = reopened(reduceMotion);
    else dismiss();
  });

  const drag = useMemo(
    () =>
      sheetDragGesture({
        enabled: !busy,
        progress,
        start,
        dragging,
        locked,
        height,
        reduceMotion,
        dismiss: () => dismissDragged.current(),
      }),
    [busy, progress, start, dragging, locked, height, reduceMotion, dismissDragged],
  );
  const backdrop = useAnimatedStyle(() => ({ opacity: progress.value }));
  const sheet = useAnimatedStyle(() => ({
    transform: [{ translateY: (1 - progress.value) * height }],
  }));
  return { isClosing, show, finish, dismiss, drag, backdrop, sheet };
}
