import { useEffect, useState } from "react";

/** The first answers take no longer once somebody is back. */
const ANSWER_MS = 1000;

/**
 * What a page showed before another one came over it. Nothing is read meanwhile: it would vanish and come back, and
 * move what stands around it.
 */
export function useKeptWhileAway<Value>(
  value: Value | undefined,
  isHere: boolean,
): Value | undefined {
  const [kept, setKept] = useState(value);
  const [isAwaited, setAwaited] = useState(true);
  // What vanishes while somebody looks is gone.
  const isKnown = value !== undefined || (isHere && !isAwaited);
  if (isKnown && value !== kept) setKept(value);
  useEffect(() => {
    if (!isHere) {
      setAwaited(true);
      return undefined;
    }
    const timer = setTimeout(() => setAwaited(false), ANSWER_MS);
    return () => clearTimeout(timer);
  }, [isHere]);
  return value ?? (isAwaited ? kept : undefined);
}
