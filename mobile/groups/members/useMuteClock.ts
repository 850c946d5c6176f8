import { useEffect, useState } from "react";
import { PERMANENT_GROUP_MUTE_END_MS } from "../../../core/social/groupMembers";
import { useLatest } from "../../ui/page/useLatest";
import type { IsStillCurrent } from "../useGroupPreparation";

const MARGIN_MS = 10;
const MAX_TIMER_MS = 2_147_483_647;

/** A time that moves on when the mute ends, which no event of the service tells. */
export function useMuteClock(
  end: number | undefined,
  capture: () => IsStillCurrent,
  onEnd: () => void,
): number {
  const [clock, setClock] = useState(Date.now);
  const ended = useLatest(onEnd);
  useEffect(() => {
    if (end === undefined || end === PERMANENT_GROUP_MUTE_END_MS) return;
    const now = Date.now();
    if (end < now) {
      if (clock <= end) setClock(now);
      return;
    }
    const isCurrent = capture();
    const turn = () => {
      if (!isCurrent()) return;
      setClock(Date.now());
      ended.current();
    };
    const timer = setTimeout(turn, Math.min(end - now + MARGIN_MS, MAX_TIMER_MS));
    return () => clearTimeout(timer);
  }, [end, clock, capture, ended]);
  return clock;
}
