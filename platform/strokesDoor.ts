export interface StrokesProps {
  /** As in SVG, in points of the box. */
  readonly path: string;
  readonly width: number;
  readonly height: number;
  readonly color: string;
  readonly thickness: number;
}
