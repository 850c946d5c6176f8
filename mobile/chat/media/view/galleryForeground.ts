import type { AppStateDoor } from "../../../../platform/doors";

/** Tells tiles with GIFs whether the app is in front. One listener of the system serves them all. */
export function createGalleryForeground(appState: AppStateDoor) {
  const watchers = new Set<(isActive: boolean) => void>();
  let unsubscribe: (() => void) | undefined;
  /** Calls the listener at once, and returns the function that stops watching. */
  return function watchGalleryForeground(listener: (isActive: boolean) => void): () => void {
    // The same function may watch twice.
    const watcher = (isActive: boolean) => listener(isActive);
    unsubscribe ??= appState.subscribe((isActive) => {
      for (const tell of [...watchers]) tell(isActive);
    });
    watchers.add(watcher);
    watcher(appState.isActive());
    return () => {
      watchers.delete(watcher);
      if (watchers.size > 0) return;
      unsubscribe?.();
      unsubscribe = undefined;
    };
  };
}
