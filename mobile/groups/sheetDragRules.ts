const DISMISS_DISTANCE = 48;
const FLING_DISTANCE = 12;
const FLING_VELOCITY = 800;

/** How far the sheet is open under the finger; it never rises above where the drag began. */
export function draggedProgress(start: number, translation: number, height: number): number {
  "worklet";
  return Math.max(0, start - Math.max(0, translation) / Math.max(1, height));
}

/** Whether the sheet goes away when the finger leaves it. */
export function dismissesSheet(translation: number, velocity: number): boolean {
  "worklet";
  const isFlung = translation > FLING_DISTANCE && velocity > FLING_VELOCITY;
  return isFlung || translation > DISMISS_DISTANCE;
}
