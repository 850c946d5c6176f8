const MOMENT_MS = 5;

/** Tells when this page goes for good; one that the browser keeps to come back to goes on. */
export function onPageEnd(listener: () => void): () => void {
  const end = ({ persisted }: PageTransitionEvent) => persisted || listener();
  window.addEventListener("pagehide", beInterrupted);
  window.addEventListener("pagehide", end);
  return () => window.removeEventListener("pagehide", end);
}

/** In a tab that is closed Firefox interrupts the script that runs a moment later, and does so once. */
function beInterrupted(): void {
  const end = performance.now() + MOMENT_MS;
  while (performance.now() < end);
}
