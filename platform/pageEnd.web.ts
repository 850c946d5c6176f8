/** Tells when this page goes for good; one that the browser keeps to come back to goes on. */
export function onPageEnd(listener: () => void): () => void {
  const end = ({ persisted }: PageTransitionEvent) => persisted || listener();
  window.addEventListener("pagehide", end);
  return () => window.removeEventListener("pagehide", end);
}
