import type { SessionController } from "./SessionController";
import type { SessionPhase } from "./state/SessionSnapshot";

/** The line has broken, and the session goes on when it is there again. */
export const isComingBack = (phase: SessionPhase) =>
  phase === "reconnecting" || phase === "syncing";

/** For what is sent one after another: left halfway, nobody could tell what still has to go. */
export async function untilBack(
  session: Pick<SessionController, "snapshot" | "subscribe">,
  signal?: AbortSignal,
): Promise<void> {
  if (signal?.aborted || !isComingBack(session.snapshot.phase)) return;
  let stop = () => {};
  await new Promise<void>((resolve) => {
    stop = session.subscribe(({ phase }) => isComingBack(phase) || resolve());
    signal?.addEventListener("abort", () => resolve());
  });
  stop();
}
