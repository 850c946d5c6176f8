import { Gesture, type PanGesture } from "react-native-gesture-handler";
import type { SharedValue } from "react-native-reanimated";
import { cancelAnimation, withSpring } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { dismissesSheet, draggedProgress } from "./sheetDragRules";

export interface SheetDragOptions {
  readonly enabled: boolean;
  /** 1 while the sheet is fully open, 0 when it is below the screen. */
  readonly progress: SharedValue<number>;
  readonly start: SharedValue<number>;
  readonly dragging: SharedValue<boolean>;
  /** Set once the sheet is closing: a finger then changes nothing any more. */
  readonly locked: SharedValue<boolean>;
  readonly height: number;
  readonly reduceMotion: boolean;
  readonly dismiss: () => void;
}

const SPRING = { damping: 32, stiffness: 340, overshootClamping: true };

/** Pulls a sheet down by its handle. */
export function sheetDragGesture(options: SheetDragOptions): PanGesture {
  const { enabled, progress, start, dragging, locked, height, reduceMotion, dismiss } = options;
  const reopen = () => {
    "worklet";
    progress.value = reopened(reduceMotion);
  };
  return Gesture.Pan()
    .enabled(enabled)
    .activeOffsetY(6)
    .failOffsetX([-14, 14])
    .onStart(() => {
      if (locked.value) return;
      cancelAnimation(progress);
      start.value = progress.value;
      dragging.value = true;
    })
    .onUpdate(({ translationY }) => {
      if (!dragging.value || locked.value) return;
      progress.value = draggedProgress(start.value, translationY, height);
    })
    .onEnd(({ translationY, velocityY }, succeeded) => {
      if (!succeeded || !dragging.value || locked.value) return;
      dragging.value = false;
      if (dismissesSheet(translationY, velocityY)) scheduleOnRN(dismiss);
      else reopen();
    })
    .onFinalize(() => {
      if (dragging.value && !locked.value) reopen();
      dragging.value = false;
    });
}

/** What the progress is set to so that the sheet goes back to its open place. */
export function reopened(reduceMotion: boolean): number {
  "worklet";
  return reduceMotion ? 1 : withSpring(1, SPRING);
}
