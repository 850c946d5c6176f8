import { View, type ViewStyle } from "react-native";
import type { GradientProps } from "./doors";

export function Gradient({ colors, stops, from = [0, 0], to = [0, 1], style }: GradientProps) {
  const angle = 90 + (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI;
  const marks = colors.map((color, index) => {
    const stop = stops?.[index];
    return stop === undefined ? color : `${color} ${stop * 100}%`;
  });
  const image = { backgroundImage: `linear-gradient(${angle}deg, ${marks.join(", ")})` };
  return <View style={[style, image as ViewStyle]} />;
}
