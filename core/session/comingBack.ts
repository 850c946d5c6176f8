import { toCoreError } from "../kernel/CoreError";
import type { SessionController } from "./SessionController";
import type { SessionPhase } from "./state/SessionSnapshot";

/** The line has broken, and the session goes on when it is there again. */
export const isComingBack = (phase: SessionPhase) =>
  phase === "reconnecting" || phase === "syncing";

type Line = Pick<SessionController, "snapshot" | "subscribe">;

/** For what is sent one after another: left halfway, nobody could tell what still has to go. */
export async function untilBack(session: Line, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted || !isComingBack(session.snapshot.phase)) return;
  await new Promise<void>((resolve) => {
    const end = () => {
      unsubscribe();
      signal?.removeEventListener("abort", end);
      resolve();
    };
    const unsubscribe = session.subscribe(({ phase }) => isComingBack(phase) || end());
    signal?.addEventListener("abort", end);
  });
}

/** For what can be done twice, such as an upload. */
export async function againWhenBack<Result>(
  session: Line,
  signal: AbortSignal | undefined,
  task: () => Promise<Result>,
): Promise<Result> {
  const { generation } = session.snapshot;
  await untilBack(session, signal);
  const { recoveryRevision } = session.snapshot;
  try {
    return await task();
  } catch (failure) {
    const { phase, recoveryRevision: latest } = session.snapshot;
    // It may be back before the failure is heard of.
    const isBroken = isComingBack(phase) || latest !== recoveryRevision;
    if (signal?.aborted || !isBroken) throw failure;
    await untilBack(session, signal);
    // Whoever has signed in since has not asked for it.
    if (session.snapshot.generation !== generation) throw failure;
    return task();
  }
}

/** What is on its way when the line breaks or stalls goes out later: whoever sent it again would send it twice. */
export async function sendThrough(
  session: Line,
  signal: AbortSignal | undefined,
  send: () => Promise<unknown>,
): Promise<void> {
  try {
    await send();
  } catch (failure) {
    if (toCoreError(failure).code !== "REQUEST_TIMEOUT") throw failure;
    await untilBack(session, signal);
  }
}
