const MOMENT_MS = 5;

/** Tells when this page goes for good; one that the browser keeps to come back to goes on. */
export function onPageEnd(listener: () => void): () => void {
  let hasEnded = false;
  const end = ({ persisted }: PageTransitionEvent) => {
    if (persisted || hasEnded) return;
    listener();
    hasEnded = true;
  };
  // On a busy machine the interruption comes later, and would take the only attempt with it.
  const again = (event: PageTransitionEvent) => end(event);
  window.addEventListener("pagehide", beInterrupted);
  window.addEventListener("pagehide", end);
  window.addEventListener("pagehide", again);
  return () => {
    window.removeEventListener("pagehide", end);
    window.removeEventListener("pagehide", again);
  };
}

/** In a tab that is closed Firefox interrupts the script that runs a moment later, and does so once. */
function beInterrupted(): void {
  const end = performance.now() + MOMENT_MS;
  while (performance.now() < end);
}
