import { useEffect, useState } from "react";
import { PERMANENT_GROUP_MUTE_END_MS } from "../../../core/social/groupMembers";
import { useLatest } from "../../ui/page/useLatest";

const MARGIN_MS = 10;
const MAX_TIMER_MS = 2_147_483_647;

/** The time now. Draws anew when the mute ends, which no event of the service tells. */
export function useMuteClock(end: number | undefined, onEnd?: () => void): number {
  const [turn, setTurn] = useState(0);
  const ended = useLatest(onEnd);
  // A mute longer than the longest timer takes more than one.
  useEffect(() => {
    const remaining = (end ?? 0) - Date.now();
    if (remaining < 0 || end === PERMANENT_GROUP_MUTE_END_MS) return;
    const finish = () => {
      setTurn(turn + 1);
      ended.current?.();
    };
    const timer = setTimeout(finish, Math.min(remaining + MARGIN_MS, MAX_TIMER_MS));
    return () => clearTimeout(timer);
  }, [end, turn, ended]);
  return Date.now();
}
