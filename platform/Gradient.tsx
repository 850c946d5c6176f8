import { LinearGradient } from "expo-linear-gradient";
import type { ColorValue } from "react-native";
import type { GradientProps } from "./doors";

export function Gradient({ colors, stops, from = [0, 0], to = [0, 1], style }: GradientProps) {
  return (
    <LinearGradient
      colors={colors as readonly [ColorValue, ColorValue, ...ColorValue[]]}
      locations={stops as readonly [number, number, ...number[]] | undefined}
      start={[...from]}
      end={[...to]}
      style={style}
    />
  );
}
