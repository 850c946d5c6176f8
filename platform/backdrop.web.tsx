import { StyleSheet, View, type ViewStyle } from "react-native";
import type { BackdropBlurProps, BackdropTargetProps } from "./doors";

export const canBlurBackdrop = CSS.supports("backdrop-filter", "blur(1px)");

/** A browser blurs whatever lies behind; it needs no view to read from. */
export const BackdropTarget = ({ children }: BackdropTargetProps) => children;

export function BackdropBlur({ dark, fade }: BackdropBlurProps) {
  const stops = fade.map(([stop, opacity]) => `rgba(0, 0, 0, ${opacity}) ${stop * 100}%`);
  const blur = {
    backdropFilter: "blur(10px) saturate(1.4)",
    maskImage: `linear-gradient(to bottom, ${stops.join(", ")})`,
    backgroundColor: dark ? "rgba(37, 37, 37, 0.55)" : "rgba(255, 255, 255, 0.45)",
  };
  return <View style={[StyleSheet.absoluteFill, blur as ViewStyle]} />;
}
