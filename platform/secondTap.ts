export interface Tap {
  /** A phone's view has its parent and `contains` like an element. */
  readonly target: Node;
  readonly at: number;
  readonly x: number;
  readonly y: number;
}

const LONGEST_MS = 400;
const FARTHEST = 24;

/**
 * Some people tap everything twice. Whether this is a second tap that hits something else than the last one: that came
 * up under the finger, and nobody has seen it yet.
 */
export function isStrayTap({ target, at, x, y }: Tap, last: Tap | undefined): boolean {
  if (!last || at - last.at > LONGEST_MS) return false;
  if (Math.hypot(x - last.x, y - last.y) > FARTHEST) return false;
  return !isBeside(target, last.target) && !isBeside(last.target, target);
}

/** The parts of a control lie beside or within each other. */
const isBeside = (part: Node, other: Node) => part.parentNode?.contains(other) === true;
