import { useEffect } from "react";
import { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import { useReducedEffects } from "./reducedEffects";

const TRAVEL = { damping: 21, stiffness: 280, mass: 0.72 };
const PRESS = { damping: 18, stiffness: 420, mass: 0.5 };
const RELEASE = { damping: 16, stiffness: 320, mass: 0.6 };

/** The highlight under the selected tab: springs to its place and gives way under a finger. */
export function useTabPill(offset: number) {
  const { reduceMotion } = useReducedEffects();
  const place = useSharedValue(offset);
  const size = useSharedValue(1);
  useEffect(() => {
    place.value = reduceMotion ? offset : withSpring(offset, TRAVEL);
  }, [place, offset, reduceMotion]);
  const style = useAnimatedStyle(() => ({
    transform: [{ translateX: place.value }, { scale: size.value }],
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
