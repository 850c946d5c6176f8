import { useEffect, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated, {
  cancelAnimation,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { ignoreHeldFinger } from "../../platform/heldFinger";
import { useLatest } from "./page/useLatest";
import { SWITCH_TRAVEL, switchAfterDrag } from "./switchDrag";
import { SWITCH_SPRING, switchStyles, switchTrackColor } from "./switchLook";
import { useReducedEffects } from "./theme/reducedEffects";
import { useTheme } from "./theme/ThemeContext";

export interface PreferenceSwitchProps {
  readonly value?: boolean;
  readonly disabled?: boolean;
  readonly busy?: boolean;
  /** The thumb goes back after a drag until the owner has confirmed the change. */
  readonly confirmBeforeChange?: boolean;
  readonly accessibilityLabel?: string | undefined;
  /** Asks for a value; the switch itself only follows `value`. */
  readonly onValueChange?: ((value: boolean) => void) | undefined;
}

const SLOP = 7;
/** Some fingers rest on what they press. */
const LONGEST_TAP_MS = 60_000;

export function PreferenceSwitch({
  value = false,
  disabled = false,
  busy = false,
  confirmBeforeChange = false,
  accessibilityLabel,
  onValueChange,
}: PreferenceSwitchProps) {
  const theme = useTheme();
  const { reduceMotion } = useReducedEffects();
  const locked = disabled || busy;
  const position = useSharedValue(value ? 1 : 0);
  const press = useSharedValue(1);
  const origin = useSharedValue(0);
  const latest = useLatest({ value, locked, onValueChange });

  // A switch that is locked during a drag goes back.
  useEffect(() => {
    const end = value ? 1 : 0;
    position.value = reduceMotion ? end : withSpring(end, SWITCH_SPRING);
    press.value = 1;
  }, [value, disabled, reduceMotion, position, press]);

  const request = useMemo(
    () => (wanted: boolean) => {
      const now = latest.current;
      if (!now.locked && wanted !== now.value) now.onValueChange?.(wanted);
    },
    [latest],
  );

  const gesture = useMemo(() => {
    const tap = Gesture.Tap()
      .enabled(!locked)
      .maxDuration(LONGEST_TAP_MS)
      .onBegin(() => {
        if (!reduceMotion) press.value = withTiming(1.08, { duration: 90 });
      })
      .onEnd((_, completed) => {
        if (completed) scheduleOnRN(request, !value);
      })
      .onFinalize(() => {
        press.value = reduceMotion ? 1 : withSpring(1, SWITCH_SPRING);
      });
    const drag = Gesture.Pan()
      .enabled(!locked)
      .activeOffsetX([-SLOP, SLOP])
      .failOffsetY([-SLOP, SLOP])
      .onStart(() => {
        cancelAnimation(position);
        origin.value = position.value;
      })
      .onUpdate(({ translationX }) => {
        position.value = Math.min(1, Math.max(0, origin.value + translationX / SWITCH_TRAVEL));
      })
      .onEnd(({ translationX, velocityX }, completed) => {
        const wanted = completed ? switchAfterDrag(origin.value, translationX, velocityX) : value;
        const end = (confirmBeforeChange ? value : wanted) ? 1 : 0;
        position.value = reduceMotion ? end : withSpring(end, SWITCH_SPRING);
        if (completed) scheduleOnRN(request, wanted);
      });
    return Gesture.Exclusive(drag, tap);
  }, [locked, value, reduceMotion, confirmBeforeChange, position, press, origin, request]);

  const filled = useAnimatedStyle(() => ({
    opacity: Math.min(1, Math.max(0, position.value)) * (disabled ? 0.55 : 1),
  }));
  const thumb = useAnimatedStyle(() => {
    const stretch = reduceMotion ? 0 : Math.max(0, 1 - Math.abs(2 * position.value - 1));
    return {
      transform: [
        { translateX: SWITCH_TRAVEL * position.value },
        { scaleX: press.value * (1 + 0.22 * stretch) },
        { scaleY: 1 - 0.12 * stretch },
      ],
    };
  });
  return (
    <GestureDetector gesture={gesture} touchAction="pan-y">
      <View
        // What it asks would be answered by the click that follows.
        onTouchStart={ignoreHeldFinger}
        accessible
        role="switch"
        aria-label={accessibilityLabel}
        aria-checked={value}
        aria-disabled={locked}
        aria-busy={busy}
        // Screen readers of phones press without a touch that gestures would see.
        accessibilityActions={[{ name: "activate" }]}
        onAccessibilityAction={() => request(!value)}
        style={switchStyles.box}
      >
        <View style={[switchStyles.track, { backgroundColor: switchTrackColor(theme, disabled) }]}>
          <Animated.View
            style={[StyleSheet.absoluteFill, { backgroundColor: theme.accent }, filled]}
          />
          <Animated.View style={[switchStyles.thumb, thumb]} />
        </View>
      </View>
    </GestureDetector>
  );
}
