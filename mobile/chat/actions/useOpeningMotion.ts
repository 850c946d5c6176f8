import { useEffect } from "react";
import {
  type SharedValue,
  useSharedValue,
  type WithSpringConfig,
  withSpring,
  withTiming,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { useReducedEffects } from "../../ui/theme/reducedEffects";

export interface OpeningMotion {
  readonly spring: WithSpringConfig;
  readonly closingMs: number;
  /** Called once it has gone. */
  readonly onClose: () => void;
}

/** What lies over the chat comes up from 0 to 1, and goes back before it closes. */
export function useOpeningMotion({ spring, closingMs, onClose }: OpeningMotion): {
  readonly progress: SharedValue<number>;
  readonly leave: () => void;
} {
  const { reduceMotion } = useReducedEffects();
  const progress = useSharedValue(reduceMotion ? 1 : 0);
  useEffect(() => {
    if (!reduceMotion) progress.value = withSpring(1, spring);
  }, [progress, reduceMotion, spring]);
  const leave = () => {
    if (reduceMotion) {
      onClose();
      return;
    }
    progress.value = withTiming(0, { duration: closingMs }, (finished) => {
      if (finished) scheduleOnRN(onClose);
    });
  };
  return { progress, leave };
}
