import { useCallback, useLayoutEffect, useRef } from "react";
import type { View, ViewProps } from "react-native";

/** The library tells of a height after the next paint; what has to fit it would be seen to lag behind. */
export function useHeight(report: (height: number) => void): ViewProps {
  const latest = useRef(report);
  useLayoutEffect(() => {
    latest.current = report;
  });
  const watch = useRef<ResizeObserver>(undefined);
  const ref = useCallback((view: View | null) => {
    watch.current?.disconnect();
    if (!(view instanceof HTMLElement)) return;
    watch.current = new ResizeObserver(() => latest.current(view.offsetHeight));
    watch.current.observe(view);
  }, []);
  return { ref } as ViewProps;
}
