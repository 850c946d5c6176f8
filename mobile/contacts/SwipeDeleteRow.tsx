import { type ReactNode, useEffect, useMemo } from "react";
import { Pressable, StyleSheet, Text } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated, {
  Extrapolation,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { useLocale } from "../i18n/LocaleContext";
import { decoration } from "../ui/hidden";
import { NativeIcon } from "../ui/NativeIcon";
import { useReducedEffects } from "../ui/reducedEffects";
import { s } from "../ui/styles";
import { useTheme } from "../ui/ThemeContext";
import { useLatest } from "../ui/useLatest";
import {
  draggedOffset,
  opensOnRelease,
  REQUEST_SWIPE_SPRING,
  REQUEST_SWIPE_WIDTH,
} from "./swipeRules";

export interface SwipeDeleteRowProps {
  readonly children: ReactNode;
  readonly open: boolean;
  /** Closes the row and refuses drags. */
  readonly disabled: boolean;
  readonly onOpen: () => void;
  readonly onClose: () => void;
  readonly onDelete: () => void;
}

const ACTIVATION = 12;
const SLOPE = 10;

/** A row that gives way to the left and shows a button to delete it. */
export function SwipeDeleteRow({
  children,
  open,
  disabled,
  onOpen,
  onClose,
  onDelete,
}: SwipeDeleteRowProps) {
  const theme = useTheme();
  const { reduceMotion } = useReducedEffects();
  const offset = useSharedValue(0);
  const start = useSharedValue(0);
  const dragging = useSharedValue(false);
  const latest = useLatest({ onOpen, onClose });

  useEffect(() => {
    const target = open && !disabled ? -REQUEST_SWIPE_WIDTH : 0;
    if ((dragging.value && !disabled) || offset.value === target) return;
    offset.value = reduceMotion ? target : withSpring(target, REQUEST_SWIPE_SPRING);
  }, [open, disabled, reduceMotion, offset, dragging]);

  const drag = useMemo(() => {
    const report = (isOpen: boolean) => {
      if (isOpen) latest.current.onOpen();
      else latest.current.onClose();
    };
    const settle = (isOpen: boolean) => {
      "worklet";
      const target = isOpen ? -REQUEST_SWIPE_WIDTH : 0;
      offset.value = reduceMotion ? target : withSpring(target, REQUEST_SWIPE_SPRING);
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

  const content = useAnimatedStyle(() => ({ transform: [{ translateX: offset.value }] }));
  const button = useAnimatedStyle(() => ({
    opacity: interpolate(
      offset.value,
      [-REQUEST_SWIPE_WIDTH, -10, 0],
      [1, 0.15, 0],
      Extrapolation.CLAMP,
    ),
    transform: [
      {
        translateX: interpolate(
          offset.value,
          [-REQUEST_SWIPE_WIDTH, 0],
          [0, 22],
          Extrapolation.CLAMP,
        ),
      },
    ],
  }));
  const surface = { backgroundColor: theme.surface };
  return (
    <Animated.View onAccessibilityEscape={onClose} style={[styles.frame, surface]}>
      <Animated.View style={[styles.behind, button]}>
        <DeleteButton enabled={open && !disabled} onPress={onDelete} />
      </Animated.View>
      <GestureDetector gesture={drag} touchAction="pan-y" userSelect="auto">
        <Animated.View style={[surface, content]}>{children}</Animated.View>
      </GestureDetector>
    </Animated.View>
  );
}

interface DeleteButtonProps {
  readonly enabled: boolean;
  readonly onPress: () => void;
}

function DeleteButton({ enabled, onPress }: DeleteButtonProps) {
  const { choose } = useLocale();
  return (
    <Pressable
      {...(enabled ? undefined : decoration)}
      role="button"
      aria-label={choose("删除申请记录", "Delete request")}
      disabled={!enabled}
      tabIndex={enabled ? 0 : -1}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { pointerEvents: enabled ? "auto" : "none" },
        pressed && s.dim,
      ]}
    >
      <NativeIcon name="trash" size={22} color="#fff" />
      <Text numberOfLines={1} style={styles.label}>
        {choose("删除", "Delete")}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  frame: { overflow: "hidden" },
  behind: { position: "absolute", top: 0, right: 0, bottom: 0, width: REQUEST_SWIPE_WIDTH },
  button: {
    flex: 1,
    alignItems: "center",
    justifyContent: "center",
    gap: 4,
    padding: 4,
    backgroundColor: "#f5222d",
  },
  label: { color: "#fff", fontSize: 12, lineHeight: 16 },
});
