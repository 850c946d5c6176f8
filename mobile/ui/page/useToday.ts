import { useEffect, useState } from "react";
import { localDayBounds } from "../../../core/i18n/messageTime";
import { appState } from "../../../platform/appState";

const MINUTE_MS = 60_000;
const midnight = () => localDayBounds(Date.now()).start;

/** Local midnight before now. Draws anew when the day changes, also while the app was away. */
export function useToday(): number {
  const [today, setToday] = useState(midnight);
  useEffect(() => {
    const look = () => setToday(midnight());
    // One timer to midnight would stand still while the device sleeps.
    const timer = setInterval(look, MINUTE_MS);
    const stop = appState.subscribe(look);
    return () => {
      clearInterval(timer);
      stop();
    };
  }, []);
  return today;
}
