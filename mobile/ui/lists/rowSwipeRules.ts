/** How far a row gives way to what lies behind its right edge. */
export interface RowSwipeRules {
  /** Width of the actions; an open row is shifted by all of it. */
  readonly width: number;
  /** The part of the width past which a row that is let go stays open. */
  readonly openingShare: number;
  /** How far the row still moves beyond the actions. */
  readonly maxStretch: number;
}

const FLING_DISTANCE = 16;
const FLING_VELOCITY = 420;
const STRETCH = 0.18;

/** Where the row stands under the finger: never right of its place, and giving a little at the end. */
export function draggedOffset(rules: RowSwipeRules, start: number, translation: number): number {
  "worklet";
  const { width, maxStretch } = rules;
  const wanted = start + translation;
  if (wanted >= -width) return Math.min(0, wanted);
  return -width - Math.min(maxStretch, (-wanted - width) * STRETCH);
}

/** Whether the row stays open when the finger leaves it. */
export function opensOnRelease(
  { width, openingShare }: RowSwipeRules,
  offset: number,
  translation: number,
  velocity: number,
): boolean {
  "worklet";
  if (translation > FLING_DISTANCE && velocity > FLING_VELOCITY) return false;
  const isFlung = translation < -FLING_DISTANCE && velocity < -FLING_VELOCITY;
  return isFlung || offset < -width * openingShare;
}
