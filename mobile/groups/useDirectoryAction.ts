import { useCallback } from "react";
import { useLatest } from "../ui/page/useLatest";

/** Always the same function, which calls the handler of the newest drawing: rows that take it stay as they are. */
export function useDirectoryAction<Arguments extends unknown[]>(
  handler: (...args: Arguments) => void,
): (...args: Arguments) => void {
  const latest = useLatest(handler);
  return useCallback((...args: Arguments) => latest.current(...args), [latest]);
}
