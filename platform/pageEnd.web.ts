/** Tells when this page goes for good; one that the browser keeps to come back to goes on. */
export function onPageEnd(listener: () => void): () => void {
  let hasEnded = false;
  const end = ({ persisted }: PageTransitionEvent) => {
    if (persisted || hasEnded) return;
    listener();
    hasEnded = true;
  };
  // In a tab that is closed Firefox interrupts a script, sooner or later, and does so once: the next one gets through.
  const endAgain = (event: PageTransitionEvent) => end(event);
  window.addEventListener("pagehide", end);
  window.addEventListener("pagehide", endAgain);
  return () => {
    window.removeEventListener("pagehide", end);
    window.removeEventListener("pagehide", endAgain);
  };
}
