/** Lets the person say whether to close a page that still has something to do. */
export function askBeforeClosing(hasWork: () => boolean): () => void {
  const ask = (event: BeforeUnloadEvent) => {
    if (hasWork()) event.preventDefault();
  };
  window.addEventListener("beforeunload", ask);
  return () => window.removeEventListener("beforeunload", ask);
}
