import { sendThrough, untilBack } from "../../../core/session/comingBack";
import type { SessionController } from "../../../core/session/SessionController";
import type { ShareTarget } from "./shareTargets";

export interface ContactShareOutcome {
  readonly sent: number;
  readonly failed: number;
}

type Session = Pick<SessionController, "snapshot" | "subscribe" | "openConversation" | "sendText">;

/** Sends the text to one target after another. Another sign-in ends it before the next one. */
export async function shareContactText(
  session: Session,
  text: string,
  targets: readonly ShareTarget[],
  signal: AbortSignal,
): Promise<ContactShareOutcome> {
  const { generation, scope } = session.snapshot;
  const isCurrent = () =>
    !signal.aborted &&
    session.snapshot.generation === generation &&
    session.snapshot.scope?.scopeKey === scope?.scopeKey;
  let sent = 0;
  let failed = 0;
  for (const target of targets) {
    await untilBack(session, signal);
    if (!isCurrent()) break;
    try {
      const { id, recipient } =
        target.kind === "conversation"
          ? target.conversation
          : await session.openConversation({ kind: "user", id: target.contact.userId });
      const send = () => session.sendText({ conversationId: id, recipient, text });
      await sendThrough(session, signal, send);
      sent += 1;
    } catch {
      // Counted: the page tells how many went out.
      failed += 1;
    }
  }
  return { sent, failed };
}
