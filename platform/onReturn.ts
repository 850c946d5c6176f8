import { appState } from "./appState";

/** Tells when the person comes back to the app. */
export function onReturn(listener: () => void): () => void {
  return appState.subscribe((active) => {
    if (active) listener();
  });
}
