/** Width of the delete button behind a row; an open row is shifted by all of it. */
export const REQUEST_SWIPE_WIDTH = 84;
export const REQUEST_SWIPE_SPRING = { damping: 24, stiffness: 320, mass: 0.72 };

const FLING_DISTANCE = 16;
const FLING_VELOCITY = 420;
const OPENING_SHARE = 0.38;
const STRETCH = 0.18;
const MAX_STRETCH = 24;

/** Where the row stands under the finger: never right of its place, and giving a little beyond the button. */
export function draggedOffset(start: number, translation: number): number {
  "worklet";
  const wanted = start + translation;
  if (wanted >= -REQUEST_SWIPE_WIDTH) return Math.min(0, wanted);
  return -REQUEST_SWIPE_WIDTH - Math.min(MAX_STRETCH, (-wanted - REQUEST_SWIPE_WIDTH) * STRETCH);
}

/** Whether the row stays open when the finger leaves it. */
export function opensOnRelease(offset: number, translation: number, velocity: number): boolean {
  "worklet";
  if (translation > FLING_DISTANCE && velocity > FLING_VELOCITY) return false;
  const isFlung = translation < -FLING_DISTANCE && velocity < -FLING_VELOCITY;
  return isFlung || offset < -REQUEST_SWIPE_WIDTH * OPENING_SHARE;
}
