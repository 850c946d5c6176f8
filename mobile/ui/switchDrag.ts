/** Points that the thumb travels from off to on. */
export const SWITCH_TRAVEL = 24;

const FLING = 400;

/** Where a finished drag leaves the switch: a fling decides, else the nearer end. */
export function switchAfterDrag(origin: number, translation: number, velocity: number): boolean {
  "worklet";
  if (Math.abs(velocity) > FLING) return velocity > 0;
  return origin + translation / SWITCH_TRAVEL > 0.5;
}
