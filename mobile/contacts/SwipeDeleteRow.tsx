import type { ReactNode } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import Animated, { Extrapolation, interpolate, useAnimatedStyle } from "react-native-reanimated";
import { useLocale } from "../i18n/LocaleContext";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { useRowSwipe } from "../ui/lists/useRowSwipe";
import { decoration } from "../ui/theme/hidden";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";

export interface SwipeDeleteRowProps {
  readonly children: ReactNode;
  readonly open: boolean;
  /** Closes the row and refuses drags. */
  readonly disabled: boolean;
  readonly onOpen: () => void;
  readonly onClose: () => void;
  readonly onDelete: () => void;
}

const REQUEST_SWIPE_WIDTH = 84;
const REQUEST_SWIPE_SPRING = { damping: 24, stiffness: 320, mass: 0.72 };
const RULES = { width: REQUEST_SWIPE_WIDTH, openingShare: 0.38, maxStretch: 24 };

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
  const { offset, drag } = useRowSwipe({
    rules: RULES,
    spring: REQUEST_SWIPE_SPRING,
    open,
    enabled: !disabled,
    onOpen,
    onClose,
  });
  const content = useAnimatedStyle(() => ({ transform: [{ translateX: offset.value }] }));
  const button = useAnimatedStyle(() => {
    const { value } = offset;
    const [opened, closed] = [-REQUEST_SWIPE_WIDTH, 0];
    const slide = interpolate(value, [opened, closed], [0, 22], Extrapolation.CLAMP);
    return {
      opacity: interpolate(value, [opened, -10, closed], [1, 0.15, 0], Extrapolation.CLAMP),
      transform: [{ translateX: slide }],
    };
  });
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
      <View style={s.dangerShade} />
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
