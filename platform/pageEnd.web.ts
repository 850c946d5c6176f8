/** Tells when this page goes for good; one that the browser keeps to come back to goes on. */
export function onPageEnd(listener: () => void): () => void {
  const end = ({ persisted }: PageTransitionEvent) => persisted || listener();
  window.addEventListener("pagehide", beInterrupted);
  window.addEventListener("pagehide", end);
  return () => window.removeEventListener("pagehide", end);
}

/** In a tab that is closed Firefox interrupts the first script that takes a second step, and no later one. */
function beInterrupted(): void {
  for (let step = 0; step < 10; step += 1) performance.now();
}
