import { useEffect, useState } from "react";

/** True only for work that lasts: it comes on after the delay and then stays for the minimum. */
export function useDelayedBusy(busy: boolean, delay = 1000, minimum = 400, reset = false): boolean {
  const [shownAt, setShownAt] = useState<number>();
  const shown = shownAt !== undefined;
  useEffect(() => {
    if (reset) {
      setShownAt(undefined);
      return;
    }
    if (busy === shown) return;
    const wait = busy ? delay : minimum - (Date.now() - (shownAt ?? 0));
    const turn = () => setShownAt(busy ? Date.now() : undefined);
    if (wait <= 0) {
      turn();
      return;
    }
    const timer = setTimeout(turn, wait);
    return () => clearTimeout(timer);
  }, [busy, shown, shownAt, delay, minimum, reset]);
  return shown && !reset;
}
