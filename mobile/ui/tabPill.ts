import { useEffect } from "react";
import { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import { useReducedEffects } from "./theme/reducedEffects";

const TRAVEL = { damping: 21, stiffness: 280, mass: 0.72 };
const PRESS = { damping: 18, stiffness: 420, mass: 0.5 };
const RELEASE = { damping: 16, stiffness: 320, mass: 0.6 };

/** The highlight under the selected tab: springs to another tab and gives way under a finger. */
export function useTabPill(index: number) {
  const { reduceMotion } = useReducedEffects();
  // Counted in tabs, each as wide as the pill: it needs no measuring and is in its place at once.
  const place = useSharedValue(index);
  const size = useSharedValue(1);
  useEffect(() => {
    place.value = reduceMotion ? index : withSpring(index, TRAVEL);
  }, [place, index, reduceMotion]);
  const style = useAnimatedStyle(() => ({
    transform: [{ translateX: `${place.value * 100}%` }, { scale: size.value }],
  }));
  return {
    style,
    press: () => {
      if (!reduceMotion) size.value = withSpring(0.95, PRESS);
    },
    release: () => {
      if (!reduceMotion) size.value = withSpring(1, RELEASE);
    },
  };
}
