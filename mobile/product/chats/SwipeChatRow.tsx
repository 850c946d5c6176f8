import { memo, type ReactNode, useEffect, useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated, {
  Extrapolation,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import type { ConversationSummary } from "../../../core/index";
import { useReducedEffects } from "../../ui/reducedEffects";
import { useTheme } from "../../ui/ThemeContext";
import { useLatest } from "../../ui/useLatest";
import { SwipeActions } from "./SwipeActions";
import { ACTIONS_WIDTH, draggedOffset, opensOnRelease } from "./swipeRules";

export interface SwipeChatRowProps {
  readonly children: ReactNode;
  readonly conversation: ConversationSummary;
  readonly open: boolean;
  /** The row is on the screen. */
  readonly visible: boolean;
  readonly disabled: boolean;
  readonly onOpen: () => void;
  readonly onClose: () => void;
  readonly onPin: () => void;
  readonly onMute: () => void;
  readonly onDelete: () => void;
}

const SPRING = { damping: 24, stiffness: 280, mass: 0.72 };
const ACTIVATION = 12;
const SLOPE = 10;

/** A row that gives way to the left and shows what can be done with the chat. */
export const SwipeChatRow = memo(function SwipeChatRow({
  children,
  conversation,
  open,
  visible,
  disabled,
  onOpen,
  onClose,
  ...actions
}: SwipeChatRowProps) {
  const theme = useTheme();
  const { reduceMotion, reduceTransparency } = useReducedEffects();
  const offset = useSharedValue(0);
  const start = useSharedValue(0);
  const dragging = useSharedValue(false);
  const latest = useLatest({ onOpen, onClose });
  const isUsable = visible && !disabled;
  // Most rows are never opened: their actions are drawn from the first time on.
  const [wasOpen, setWasOpen] = useState(open);
  if (open && !wasOpen) setWasOpen(true);

  useEffect(() => {
    const target = isUsable && open ? -ACTIONS_WIDTH : 0;
    if ((isUsable && dragging.value) || offset.value === target) return;
    offset.value = reduceMotion ? target : withSpring(target, SPRING);
  }, [open, isUsable, reduceMotion, offset, dragging]);
  useEffect(() => {
    if (open && !isUsable) latest.current.onClose();
  }, [open, isUsable, latest]);

  const drag = useMemo(() => {
    const report = (isOpen: boolean) => {
      if (isOpen) latest.current.onOpen();
      else latest.current.onClose();
    };
    const settle = (isOpen: boolean) => {
      "worklet";
      const target = isOpen ? -ACTIONS_WIDTH : 0;
      offset.value = reduceMotion ? target : withSpring(target, SPRING);
      scheduleOnRN(report, isOpen);
    };
    return Gesture.Pan()
      .enabled(!disabled)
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
        offset.value = draggedOffset(start.value, translationX);
      })
      .onEnd(({ translationX, velocityX }, succeeded) => {
        if (!succeeded) return;
        dragging.value = false;
        settle(opensOnRelease(offset.value, translationX, velocityX));
      })
      .onFinalize(() => {
        if (!dragging.value) return;
        dragging.value = false;
        settle(false);
      });
  }, [disabled, reduceMotion, offset, start, dragging, latest]);

  const { surface, field } = theme;
  const content = useAnimatedStyle(() => ({
    transform: [{ translateX: offset.value }],
    backgroundColor: reduceTransparency || offset.value < -0.5 ? surface : "transparent",
  }));
  const frame = useAnimatedStyle(() => ({
    backgroundColor: reduceTransparency || offset.value < -0.5 ? field : "transparent",
  }));
  const panel = useAnimatedStyle(() => ({
    opacity: interpolate(offset.value, [-ACTIONS_WIDTH, -12, 0], [1, 0.1, 0], Extrapolation.CLAMP),
    transform: [
      {
        translateX: interpolate(offset.value, [-ACTIONS_WIDTH, 0], [0, 30], Extrapolation.CLAMP),
      },
    ],
  }));
  return (
    <Animated.View onAccessibilityEscape={onClose} style={[styles.frame, frame]}>
      <Animated.View style={[styles.panel, panel]}>
        {wasOpen ? (
          <SwipeActions conversation={conversation} enabled={open && !disabled} {...actions} />
        ) : null}
      </Animated.View>
      <GestureDetector gesture={drag} touchAction="pan-y" userSelect="auto">
        <Animated.View style={content}>
          <View>{children}</View>
        </Animated.View>
      </GestureDetector>
    </Animated.View>
  );
});

const styles = StyleSheet.create({
  frame: { overflow: "hidden" },
  panel: { position: "absolute", top: 0, right: 0, bottom: 0, width: ACTIONS_WIDTH },
});
