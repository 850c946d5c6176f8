import { useEffect } from "react";
import { backButton } from "../../../platform/backButton";
import { useLatest } from "../page/useLatest";

/** While this stands open on the screen, the back button closes it and leads nowhere else. */
export function useCloseOnBack(close: () => void, isOpen = true): void {
  const latest = useLatest(close);
  useEffect(() => {
    if (!isOpen) return;
    return backButton.subscribe(() => {
      latest.current();
      return true;
    });
  }, [latest, isOpen]);
}
