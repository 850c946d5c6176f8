import type { SessionPhase } from "../state/SessionSnapshot";

const FRAME_MS = 16;

/** Loaded history stays readable while the connection comes and goes. */
export function canBrowseCachedHistory(phase: SessionPhase): boolean {
  return phase === "ready" || phase === "reconnecting" || phase === "syncing";
}

/** Runs steps until one says that it was the last, leaving the interface a frame between them. */
export async function recoverHistoryInBackground(
  shouldContinue: () => boolean,
  step: () => Promise<boolean>,
  pause: () => Promise<void> = nextFrame,
): Promise<void> {
  while (shouldContinue()) {
    await pause();
    if (!shouldContinue() || (await step())) return;
  }
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, FRAME_MS));
}
