import { StyleSheet } from "react-native";
import type { MobileTheme } from "./theme/theme";

/** What switches look like, whatever moves them. */

/** How the thumb springs to its place. */
export const SWITCH_SPRING = { stiffness: 240, damping: 19, mass: 0.65 };

export function switchTrackColor({ dark }: MobileTheme, disabled: boolean): string {
  if (dark) return disabled ? "#373737" : "#444";
  return disabled ? "#e5e6e9" : "#d9dce2";
}

export const switchStyles = StyleSheet.create({
  box: { width: 56, height: 44, justifyContent: "center" },
  track: { height: 32, borderRadius: 16, overflow: "hidden" },
  thumb: {
    position: "absolute",
    top: 3,
    left: 3,
    width: 26,
    height: 26,
    borderRadius: 13,
    backgroundColor: "#fff",
  },
});
