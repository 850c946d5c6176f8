import { useEffect } from "react";
import { backButton } from "../../../platform/backButton";
import { useLatest } from "../page/useLatest";

/** While this stands on the screen, the back button closes it and leads nowhere else. */
export function useCloseOnBack(close: () => void): void {
  const latest = useLatest(close);
  useEffect(
    () =>
      backButton.subscribe(() => {
        latest.current();
        return true;
      }),
    [latest],
  );
}
