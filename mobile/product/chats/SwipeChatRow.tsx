import { memo, type ReactNode, useEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import Animated, { Extrapolation, interpolate, useAnimatedStyle } from "react-native-reanimated";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { onContextMenu } from "../../../platform/contextMenu";
import { useRowSwipe } from "../../ui/lists/useRowSwipe";
import { useLatest } from "../../ui/page/useLatest";
import { useReducedEffects } from "../../ui/theme/reducedEffects";
import { useTheme } from "../../ui/theme/ThemeContext";
import { SwipeActions } from "./SwipeActions";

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

const ACTIONS_WIDTH = 216;
const RULES = { width: ACTIONS_WIDTH, openingShare: 0.35, maxStretch: 28 };
const SPRING = { damping: 24, stiffness: 280, mass: 0.72 };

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
  const { reduceTransparency } = useReducedEffects();
  const { offset, drag } = useRowSwipe({
    rules: RULES,
    spring: SPRING,
    open: open && visible,
    enabled: !disabled,
    onOpen,
    onClose,
  });
  // Most rows are never opened: their actions are drawn from the first time on.
  const [wasOpen, setWasOpen] = useState(open);
  if (open && !wasOpen) setWasOpen(true);

  const close = useLatest(onClose);
  // A row that has just come may not count as visible yet.
  const wasVisible = useRef(false);
  useEffect(() => {
    const hasLeft = wasVisible.current && !visible;
    wasVisible.current = visible;
    if (open && (hasLeft || disabled)) close.current();
  }, [open, visible, disabled, close]);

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
          <View {...(disabled ? undefined : onContextMenu(onOpen))}>{children}</View>
        </Animated.View>
      </GestureDetector>
    </Animated.View>
  );
});

const styles = StyleSheet.create({
  frame: { overflow: "hidden" },
  panel: { position: "absolute", top: 0, right: 0, bottom: 0, width: ACTIONS_WIDTH },
});
