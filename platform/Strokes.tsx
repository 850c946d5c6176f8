import { Path, Svg } from "react-native-svg";
import type { StrokesProps } from "./strokesDoor";

/** Lines with round ends, for drawings that change many times a second. */
export const Strokes = ({ path, width, height, color, thickness }: StrokesProps) => (
  <Svg width={width} height={height}>
    <Path d={path} stroke={color} strokeWidth={thickness} strokeLinecap="round" />
  </Svg>
);
