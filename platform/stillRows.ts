import { useState, useSyncExternalStore } from "react";
import { Subscribable } from "../lib/subscribable";

/** Nobody tells of the end of some touches: what was touched has gone, or a menu of the browser lies over it. */
const LONGEST_TOUCH_MS = 5000;

const touched = new Subscribable(false);
let timer: ReturnType<typeof setTimeout> | undefined;

/** A finger came down on a row. */
export function beginRowTouch(): void {
  touched.publish(true);
  endRowTouch(LONGEST_TOUCH_MS);
}

export function endRowTouch(delayMs: number): void {
  if (!touched.getSnapshot()) return;
  clearTimeout(timer);
  timer = setTimeout(() => touched.publish(false), delayMs);
}

/**
 * What a list shows. While a finger touches a row, lists stay as they are: rows that came or moved under it
 * would take the touch away, or have it open another chat, or the menu of another message. `isHeld`: a menu
 * stands beside its row.
 */
export function useStillRows<Rows>(rows: Rows, isHeld = false): Rows {
  const [shown] = useState(() => ({ rows }));
  return useSyncExternalStore(touched.subscribe, () => {
    if (!isHeld && !touched.getSnapshot()) shown.rows = rows;
    return shown.rows;
  });
}
