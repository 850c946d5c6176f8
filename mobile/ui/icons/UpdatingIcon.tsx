/*
 * Spins the loader of MainHeaderIcon by a shared value in degrees that an effect starts and stops.
 */
import { useEffect } from "react";
import { View } from "react-native";
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { decoration } from "../theme/hidden";
import { useReducedEffects } from "../theme/reducedEffects";
import { useTheme } from "../theme/ThemeContext";
import { MainHeaderIcon } from "./MainHeaderIcon";

/** Turns once a second; stands still where less motion is asked for. */
export function UpdatingIcon() {
  const theme = useTheme();
  const { reduceMotion } = useReducedEffects();
  const turn = useSharedValue(0);
  useEffect(() => {
    if (reduceMotion) return;
    // -1 repeats without end. Each round begins again at 0, which looks the same as 360, and
    // linear easing hides the seam.
    turn.value = withRepeat(withTiming(360, { duration: 1000, easing: Easing.linear }), -1);
    return () => {
      cancelAnimation(turn);
      // Back upright, so that reduced motion shows no tilted icon and a later run starts with a
      // full turn.
      turn.value = 0;
    };
  }, [turn, reduceMotion]);
  const style = useAnimatedStyle(() => ({ transform: [{ rotate: `${turn.value}deg` }] }));
  return (
    <View {...decoration}>
      <Animated.View style={style}>
        <MainHeaderIcon name="loader" color={theme.text} size={22} />
      </Animated.View>
    </View>
  );
}
