import type { ReactNode } from "react";
import { KeyboardAvoidingView, StyleSheet, View } from "react-native";
import { GestureDetector, GestureHandlerRootView } from "react-native-gesture-handler";
import Animated from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { pressBeside } from "../../platform/pressBeside";
import { MotionModal } from "../ui/feedback/MotionModal";
import { GlassMaterial } from "../ui/theme/GlassMaterial";
import { PHONE_WIDTH } from "../ui/theme/phoneWidth";
import { useTheme } from "../ui/theme/ThemeContext";
import type { useSheetMotion } from "./useSheetMotion";

export interface BottomSheetProps {
  readonly motion: ReturnType<typeof useSheetMotion>;
  readonly label: string;
  readonly children: ReactNode;
}

/** Slides up over the page and covers most of it. */
export function BottomSheet({ motion, label, children }: BottomSheetProps) {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const { show, dismiss, drag, backdrop, sheet } = motion;
  return (
    <MotionModal
      transparent
      visible
      animationType="none"
      aria-label={label}
      onShow={show}
      onRequestClose={dismiss}
    >
      {/* A window of its own needs its own root for gestures. */}
      <GestureHandlerRootView style={styles.window}>
        <Animated.View style={[StyleSheet.absoluteFill, styles.backdrop, backdrop]} />
        <KeyboardAvoidingView
          behavior="padding"
          style={[styles.column, { paddingTop: insets.top + 12 }]}
        >
          <View {...pressBeside(dismiss)} style={StyleSheet.absoluteFill} />
          <Animated.View
            accessibilityViewIsModal
            onAccessibilityEscape={dismiss}
            style={[
              styles.sheet,
              {
                backgroundColor: theme.background,
                borderColor: theme.line,
                paddingBottom: insets.bottom,
              },
              sheet,
            ]}
          >
            <GlassMaterial tone="ambient" />
            <GestureDetector gesture={drag} touchAction="none">
              <View style={[styles.handle, { backgroundColor: theme.surface }]}>
                <View style={[styles.bar, { backgroundColor: theme.iconSecondary }]} />
              </View>
            </GestureDetector>
            {children}
          </Animated.View>
        </KeyboardAvoidingView>
      </GestureHandlerRootView>
    </MotionModal>
  );
}

const styles = StyleSheet.create({
  window: { flex: 1, alignItems: "center" },
  backdrop: { backgroundColor: "#0006" },
  column: { flex: 1, width: "100%", maxWidth: PHONE_WIDTH, justifyContent: "flex-end" },
  sheet: {
    height: "93%",
    flexShrink: 1,
    borderTopLeftRadius: 24,
    borderTopRightRadius: 24,
    borderTopWidth: StyleSheet.hairlineWidth,
    overflow: "hidden",
  },
  handle: { height: 28, alignItems: "center", justifyContent: "center" },
  bar: { width: 40, height: 4, borderRadius: 2, opacity: 0.4 },
});
