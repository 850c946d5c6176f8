import { useCallback, useEffect, useRef } from "react";
import { useProduct } from "../../ui/page/productContext";
import { useLatest } from "../../ui/page/useLatest";

const SHOWN_MS = 420;

/** Goes back once the success was seen, unless the person has left the page meanwhile. */
export function useBackAfterShare(): () => void {
  const { active, back } = useProduct();
  const leave = useLatest(back);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // The page leaves the front or goes.
  useEffect(() => () => clearTimeout(timer.current), [active]);
  return useCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => leave.current(), SHOWN_MS);
  }, [leave]);
}
