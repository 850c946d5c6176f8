import type { NextFrame } from "./readingPosition";

/** A bubble may be this far below its place and still count as being there. */
const TOLERANCE = 2;
const CALM_CHECK_MS = 64;
const LATEST_REVEAL_MS = 500;

export interface BubblePlace {
  /** How far the bubble still reaches below its place. */
  readonly overlap: number;
  readonly align: () => void;
}

export interface SentBubbleWatch {
  /** Something moved: look again on the next frame. */
  readonly schedule: () => void;
  readonly stop: () => void;
}

/** Keeps a new bubble hidden until the list has brought it to its place, so that it does not jump. */
export function watchSentBubblePosition(
  measure: () => BubblePlace | undefined,
  reveal: () => void,
  nextFrame: NextFrame,
): SentBubbleWatch {
  let stopped = false;
  let hasMeasured = false;
  let lastOverlap: number | undefined;
  let alignedAt = Number.NEGATIVE_INFINITY;
  let cancelFrame: (() => void) | undefined;
  let calmCheck: ReturnType<typeof setTimeout> | undefined;

  const stop = () => {
    stopped = true;
    cancelFrame?.();
    clearTimeout(calmCheck);
    clearTimeout(latest);
  };
  const finish = () => {
    stop();
    reveal();
  };
  const latest = setTimeout(finish, LATEST_REVEAL_MS);

  const schedule = () => {
    if (stopped || cancelFrame) return;
    clearTimeout(calmCheck);
    cancelFrame = nextFrame(() => {
      cancelFrame = undefined;
      if (!stopped) check();
    });
  };
  const scheduleCalmly = () => {
    calmCheck = setTimeout(schedule, CALM_CHECK_MS);
  };

  const check = () => {
    const place = measure();
    if (!place) {
      if (hasMeasured) scheduleCalmly();
      else schedule();
      hasMeasured = true;
      return;
    }
    if (place.overlap <= TOLERANCE) {
      finish();
      return;
    }
    const hasMoved = place.overlap !== lastOverlap;
    lastOverlap = place.overlap;
    const now = Date.now();
    if (hasMoved || now - alignedAt >= CALM_CHECK_MS) {
      alignedAt = now;
      place.align();
    }
    if (hasMoved) schedule();
    else scheduleCalmly();
  };
  schedule();
  return { schedule, stop };
}
