import { appState } from "./appState";

/** Tells when the person comes back to the page. One that stood in sight beside another window only gets the focus. */
export function onReturn(listener: () => void): () => void {
  const unsubscribe = appState.subscribe((active) => {
    if (active) listener();
  });
  window.addEventListener("focus", listener);
  return () => {
    unsubscribe();
    window.removeEventListener("focus", listener);
  };
}
