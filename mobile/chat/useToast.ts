import { useCallback, useEffect, useRef } from "react";
import type { ChatPage } from "./state/ChatPage";

const TOAST_MS = 1800;

/** One short line above the composer; a new one takes the place of the one that shows. */
export function useToast(page: ChatPage): (text: string) => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  return useCallback(
    (toast) => {
      clearTimeout(timer.current);
      page.change({ toast });
      timer.current = setTimeout(() => page.change({ toast: "" }), TOAST_MS);
    },
    [page],
  );
}
