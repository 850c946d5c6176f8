/** Width of the three actions behind a row; an open row is shifted by all of it. */
export const ACTIONS_WIDTH = 216;

const FLING_DISTANCE = 16;
const FLING_VELOCITY = 420;
const OPENING_SHARE = 0.35;
const STRETCH = 0.18;
const MAX_STRETCH = 28;

/** Where the row stands under the finger. It never moves to the right of its place, and gives a little at the end. */
export function draggedOffset(start: number, translation: number): number {
  "worklet";
  const wanted = start + translation;
  if (wanted >= -ACTIONS_WIDTH) return Math.min(0, wanted);
  return -ACTIONS_WIDTH - Math.min(MAX_STRETCH, (-wanted - ACTIONS_WIDTH) * STRETCH);
}

/** Whether the row opens when the finger leaves it. */
export function opensOnRelease(offset: number, translation: number, velocity: number): boolean {
  "worklet";
  if (translation > FLING_DISTANCE && velocity > FLING_VELOCITY) return false;
  const isFlung = translation < -FLING_DISTANCE && velocity < -FLING_VELOCITY;
  return isFlung || offset < -ACTIONS_WIDTH * OPENING_SHARE;
}
