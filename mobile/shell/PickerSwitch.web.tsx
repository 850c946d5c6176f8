import { useLayoutEffect, useRef } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { onKeys } from "../../platform/keys";
import type { PreferenceSwitchProps } from "../ui/PreferenceSwitch";
import { SWITCH_TRAVEL } from "../ui/switchDrag";
import { SWITCH_SPRING, switchStyles, switchTrackColor } from "../ui/switchLook";
import { useReducedEffects } from "../ui/theme/reducedEffects";
import { useTheme } from "../ui/theme/ThemeContext";

/** Looks and moves as the other switches do, but is only tapped: the first screen does without what drags need. */
export function PickerSwitch({
  value = false,
  disabled = false,
  accessibilityLabel,
  onValueChange,
}: PreferenceSwitchProps) {
  const theme = useTheme();
  const { reduceMotion } = useReducedEffects();
  const fill = useRef<View>(null);
  const thumb = useRef<View>(null);
  const shown = useRef(value);
  const dimming = disabled ? 0.55 : 1;
  useLayoutEffect(() => {
    if (shown.current === value) return;
    shown.current = value;
    if (reduceMotion) return;
    const places = SPRING_WAY.map((left) => (value ? 1 - left : left));
    move(
      fill.current,
      places.map((place) => ({ opacity: within(place) * dimming })),
    );
    move(
      thumb.current,
      places.map((place) => ({ transform: thumbAt(place) })),
    );
  }, [value, reduceMotion, dimming]);

  const change = () => {
    if (!disabled) onValueChange?.(!value);
  };
  const place = value ? 1 : 0;
  return (
    <Pressable
      role="switch"
      aria-label={accessibilityLabel}
      aria-checked={value}
      aria-disabled={disabled}
      disabled={disabled}
      tabIndex={0}
      onPress={change}
      // The enter key presses by itself.
      {...onKeys({ " ": change })}
      style={[switchStyles.box, styles.box]}
    >
      {({ pressed }) => (
        <View style={[switchStyles.track, { backgroundColor: switchTrackColor(theme, disabled) }]}>
          <View
            ref={fill}
            style={[
              StyleSheet.absoluteFill,
              { backgroundColor: theme.accent, opacity: place * dimming },
            ]}
          />
          <View ref={thumb} style={[styles.thumb, { transform: thumbAt(place) }]}>
            <View
              style={[
                switchStyles.thumb,
                styles.press,
                { transform: `scaleX(${pressed && !reduceMotion ? 1.08 : 1})` },
              ]}
            />
          </View>
        </View>
      )}
    </Pressable>
  );
}

const FRAME_MS = 1000 / 60;

/** The share of its way that the thumb still has before it, frame by frame, until it rests. */
const SPRING_WAY = Array.from({ length: 31 }, (_, frame) => {
  const { stiffness, damping, mass } = SWITCH_SPRING;
  const seconds = (frame * FRAME_MS) / 1000;
  const decay = damping / (2 * mass);
  const turn = Math.sqrt(stiffness / mass - decay ** 2);
  const swing = Math.cos(turn * seconds) + (decay / turn) * Math.sin(turn * seconds);
  return Math.exp(-decay * seconds) * swing;
});

const within = (place: number) => Math.min(1, Math.max(0, place));

function thumbAt(place: number): string {
  const stretch = Math.max(0, 1 - Math.abs(2 * place - 1));
  const scale = `scale(${1 + 0.22 * stretch}, ${1 - 0.12 * stretch})`;
  return `translateX(${SWITCH_TRAVEL * place}px) ${scale}`;
}

/** In a browser a component hands out its element. */
function move(view: View | null, frames: Keyframe[]): void {
  const element = view as unknown as HTMLElement | null;
  element?.animate(frames, frames.length * FRAME_MS);
}

const styles = StyleSheet.create({
  box: { cursor: "auto" },
  thumb: { position: "absolute", top: 0, left: 0, width: 32, height: 32 },
  press: { transitionProperty: "transform", transitionDuration: "90ms" } as object,
});
