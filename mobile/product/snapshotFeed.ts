import type { SessionController } from "../../core/session/SessionController";
import type { SessionSnapshot } from "../../core/session/state/SessionSnapshot";

const GATHERING_MS = 200;

/**
 * While messages stream in, screens redraw five times a second for them; any other change shows at once, the first
 * chats too.
 */
export function subscribeAndroidSessionView(
  session: Pick<SessionController, "snapshot" | "subscribe">,
  listener: (snapshot: SessionSnapshot) => void,
): () => void {
  let previous: SessionSnapshot | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => {
    clearTimeout(timer);
    timer = undefined;
  };

  const unsubscribe = session.subscribe((snapshot) => {
    const waits = previous !== undefined && onlyGrew(previous, snapshot);
    previous = snapshot;
    if (!waits) {
      cancel();
      listener(snapshot);
      return;
    }
    timer ??= setTimeout(() => {
      timer = undefined;
      listener(session.snapshot);
    }, GATHERING_MS);
  });
  return () => {
    unsubscribe();
    cancel();
  };
}

const SHOWN_AT_ONCE = [
  "phase",
  "generation",
  "scope",
  "error",
  "backgroundReadError",
  "recoveryRevision",
  "groupsRevision",
  "contactsRevision",
  "messageDeletionRevision",
] as const satisfies readonly (keyof SessionSnapshot)[];

/** The session stays ready, and only its messages or conversations are others. */
function onlyGrew(previous: SessionSnapshot, next: SessionSnapshot): boolean {
  return (
    next.phase === "ready" &&
    SHOWN_AT_ONCE.every((field) => previous[field] === next[field]) &&
    (previous.conversations.length > 0 || next.conversations.length === 0) &&
    (previous.messages !== next.messages || previous.conversations !== next.conversations)
  );
}
