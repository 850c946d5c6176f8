import type { StrokesProps } from "./strokesDoor";

/** Lines with round ends, for drawings that change many times a second. */
export const Strokes = ({ path, width, height, color, thickness }: StrokesProps) => (
  <svg width={width} height={height} aria-hidden="true">
    <path d={path} stroke={color} strokeWidth={thickness} strokeLinecap="round" />
  </svg>
);
