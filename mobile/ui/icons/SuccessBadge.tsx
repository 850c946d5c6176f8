/*
 * Reveals a check mark by sliding a clipping window over it, all driven by one shared value that
 * runs from 0 to 1. The ring stands outside the window and is there from the start.
 */
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { decoration } from "../theme/hidden";
import { useReducedEffects } from "../theme/reducedEffects";
import { cleanColor, svgUri } from "./encodeSvg";
import { NativeImage } from "./NativeImage";

/** The check mark of a success, drawn from left to right inside its ring. */
export function SuccessBadge({ color }: { readonly color: string }) {
  const { reduceMotion } = useReducedEffects();
  // With reduced motion the first frame already shows the finished mark.
  const progress = useSharedValue(reduceMotion ? 1 : 0);
  useEffect(() => {
    progress.value = reduceMotion
      ? 1
      : withTiming(1, { duration: 600, easing: Easing.inOut(Easing.quad) });
  }, [progress, reduceMotion]);

  // The window moves over a check that stays in place.
  const window = useAnimatedStyle(() => ({
    opacity: progress.value,
    transform: [
      { scale: 1.1 - Math.abs(progress.value - 0.5) * 0.2 },
      { translateX: -30 + 16 * progress.value },
    ],
  }));
  // The exact opposite of the window's shift, so both must change together. The window's right
  // edge goes from 14 to 30, while the check spans about 16.5 to 27.5: hidden at 0, whole at 1.
  // The scale peaks at 1.1 halfway and is 1 at both ends.
  const check = useAnimatedStyle(() => ({
    transform: [{ translateX: 30 - 16 * progress.value }],
  }));
  return (
    <View {...decoration} style={styles.box}>
      <Animated.View style={[styles.window, window]}>
        <Animated.View style={check}>
          <NativeImage source={checkMark(color)} style={styles.box} />
        </Animated.View>
      </Animated.View>
      <View style={[styles.ring, { borderColor: color }]} />
    </View>
  );
}

const checkMark = (color: string) =>
  svgUri(
    `<svg xmlns="http://www.w3.org/2000/svg" width="44" height="44" viewBox="0 0 24 24" fill="none" stroke="${cleanColor(color)}" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round"><path d="M9 12l2 2l4 -4"/></svg>`,
  );

/**
 * The ring's border of 2.57 matches the check's stroke, 1.4 * 44 / 24.
 */
const styles = StyleSheet.create({
  box: { width: 44, height: 44 },
  window: { width: 44, height: 44, overflow: "hidden" },
  ring: {
    position: "absolute",
    left: 2.4,
    top: 2.4,
    width: 39.2,
    height: 39.2,
    borderRadius: 20,
    borderWidth: 2.57,
  },
});
