import { useEffect, useMemo } from "react";
import { Gesture, type PanGesture } from "react-native-gesture-handler";
import { type SharedValue, useSharedValue, withSpring } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { useCloseOnBack } from "../feedback/useCloseOnBack";
import { useLatest } from "../page/useLatest";
import { useReducedEffects } from "../theme/reducedEffects";
import { draggedOffset, opensOnRelease, type RowSwipeRules } from "./rowSwipeRules";

export interface RowSwipeOptions {
  /** The same record for all rows of a kind. */
  readonly rules: RowSwipeRules;
  readonly spring: { readonly damping: number; readonly stiffness: number; readonly mass: number };
  readonly open: boolean;
  /** Otherwise the row closes and refuses drags. */
  readonly enabled: boolean;
  readonly onOpen: () => void;
  readonly onClose: () => void;
}

const ACTIVATION = 12;
const SLOPE = 10;

/** Lets a finger move a row to the left, and keeps it open or closed as its owner says. */
export function useRowSwipe({ rules, spring, open, enabled, onOpen, onClose }: RowSwipeOptions): {
  readonly offset: SharedValue<number>;
  readonly drag: PanGesture;
} {
  const { reduceMotion } = useReducedEffects();
  const offset = useSharedValue(0);
  const start = useSharedValue(0);
  const dragging = useSharedValue(false);
  const latest = useLatest({ onOpen, onClose });
  useCloseOnBack(onClose, open && enabled);

  useEffect(() => {
    const target = open && enabled ? -rules.width : 0;
    if ((dragging.value && enabled) || offset.value === target) return;
    offset.value = reduceMotion ? target : withSpring(target, spring);
  }, [open, enabled, reduceMotion, rules, spring, offset, dragging]);

  const drag = useMemo(() => {
    const report = (isOpen: boolean) => {
      if (isOpen) latest.current.onOpen();
      else latest.current.onClose();
    };
    const settle = (isOpen: boolean) => {
      "worklet";
      const target = isOpen ? -rules.width : 0;
      offset.value = reduceMotion ? target : withSpring(target, spring);
      scheduleOnRN(report, isOpen);
    };
    return Gesture.Pan()
      .enabled(enabled)
      .activeOffsetX([-ACTIVATION, ACTIVATION])
      .failOffsetY([-SLOPE, SLOPE])
      .onBegin(() => {
        start.value = offset.value;
      })
      .onStart(() => {
        dragging.value = true;
        // Whatever other row is open closes now.
        scheduleOnRN(report, true);
      })
      .onUpdate(({ translationX }) => {
        offset.value = draggedOffset(rules, start.value, translationX);
      })
      .onEnd(({ translationX, velocityX }, succeeded) => {
        if (!succeeded) return;
        dragging.value = false;
        settle(opensOnRelease(rules, offset.value, translationX, velocityX));
      })
      .onFinalize(() => {
        if (!dragging.value) return;
        dragging.value = false;
        settle(false);
      });
  }, [enabled, reduceMotion, rules, spring, offset, start, dragging, latest]);
  return { offset, drag };
}
