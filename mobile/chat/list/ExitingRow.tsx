import { type ReactNode, useEffect, useRef } from "react";
import { Animated, Easing, Platform } from "react-native";
import { useLocale } from "../../i18n/LocaleContext";
import { EXIT_DELAY_MS, EXIT_MS } from "./exitTiming";

const SHIFT = 22;

export interface ExitingRowProps {
  readonly exiting: boolean;
  /** Own messages leave towards the end side, others towards the start side. */
  readonly own: boolean;
  readonly children: ReactNode;
}

export function ExitingRow({ exiting, own, children }: ExitingRowProps) {
  const { rtl } = useLocale();
  const toRight = own !== rtl;
  const progress = useRef<Animated.Value>(undefined);
  if (exiting) progress.current ??= new Animated.Value(0);
  useEffect(() => {
    const value = progress.current;
    if (!exiting || !value) return;
    const motion = Animated.timing(value, {
      toValue: 1,
      delay: EXIT_DELAY_MS,
      duration: EXIT_MS,
      easing: Easing.inOut(Easing.cubic),
      useNativeDriver: Platform.OS !== "web",
    });
    motion.start();
    return () => {
      motion.stop();
      progress.current = undefined;
    };
  }, [exiting]);

  const at = (outputRange: number[]) =>
    progress.current?.interpolate({ inputRange: [0, 1], outputRange }) ?? 0;
  return (
    <Animated.View
      style={
        exiting && {
          opacity: at([1, 0]),
          pointerEvents: "none",
          transformOrigin: toRight ? "100% 50%" : "0% 50%",
          transform: [{ translateX: at([0, toRight ? SHIFT : -SHIFT]) }, { scale: at([1, 0.9]) }],
        }
      }
    >
      {children}
    </Animated.View>
  );
}
