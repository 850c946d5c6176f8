import { CoreError } from "../../../core/kernel/CoreError";
import type { AppStateDoor } from "../../../platform/doors";

const LONGEST_WAIT_MS = 2000;

export const pageLeft = () => new CoreError("STALE_SESSION", "操作已离开当前页面。");

/** A dialog of the system may still be closing; nothing new may open before the app is in front again. */
export function waitForNativeForeground(
  appState: AppStateDoor,
  signal?: AbortSignal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      clearTimeout(timer);
      unsubscribe();
      signal?.removeEventListener("abort", fail);
      settle();
    };
    const fail = () => end(() => reject(pageLeft()));
    const look = () => {
      if (signal?.aborted) fail();
      else if (appState.isActive()) end(resolve);
    };
    const timer = setTimeout(fail, LONGEST_WAIT_MS);
    const unsubscribe = appState.subscribe(look);
    signal?.addEventListener("abort", fail);
    look();
  });
}
