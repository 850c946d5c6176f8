import type { ChatMessage } from "../../../core/messages/chatMessage";
import type { ConversationSummary } from "../../../core/messages/chats/ConversationSummary";
import { againWhenBack } from "../../../core/session/comingBack";
import { type ForwardResult, sortMessagesForForward } from "../../../core/session/forwarding";
import type { SessionController } from "../../../core/session/SessionController";
import { Subscribable } from "../../../lib/subscribable";
import type { ShareTarget } from "../../contacts/sharing/shareTargets";
import type { ForwardNativeOptions } from "./forwardNativeMessages";

export interface ForwardState {
  /** Present while messages are on their way. */
  readonly progress?: { readonly done: number; readonly total: number } | undefined;
  /** Why nothing was sent. */
  readonly failure?: { readonly cause: unknown } | undefined;
}

export interface ForwardCompletion {
  /** Undefined when the sheet had closed before: the person has gone on, and is led nowhere. */
  readonly target: ConversationSummary | undefined;
  readonly title: string;
  readonly result: ForwardResult;
}

type Session = ForwardNativeOptions["session"] & Pick<SessionController, "openConversation">;

/** Forwards from one sheet: one target at a time, until something was sent. What is on its way outlives the sheet. */
export class ForwardRun {
  readonly #forward: (options: ForwardNativeOptions) => Promise<ForwardResult>;
  readonly #state = new Subscribable<ForwardState>({});
  #abort: AbortController | undefined;
  #isOver = false;

  constructor(forward: (options: ForwardNativeOptions) => Promise<ForwardResult>) {
    this.#forward = forward;
  }

  readonly getSnapshot = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  /** Gives the result when there is one to tell; a sheet that stays open shows the state. */
  async to(
    target: ShareTarget,
    messages: readonly ChatMessage[],
    api: ForwardNativeOptions["api"],
    session: Session,
  ): Promise<ForwardCompletion | undefined> {
    const { generation, scope } = session.snapshot;
    const sorted = sortMessagesForForward(messages);
    if (this.#isOver || this.getSnapshot().progress || !scope || sorted.length === 0) {
      return undefined;
    }
    const abort = new AbortController();
    const { signal } = abort;
    this.#abort = abort;
    this.#state.publish({ progress: { done: 0, total: sorted.length } });
    try {
      const conversation = await againWhenBack(session, signal, () =>
        conversationOf(target, session),
      );
      if (signal.aborted) return undefined;
      const result = await this.#forward({
        api,
        session,
        target: conversation,
        messages: sorted,
        scopeKey: scope.scopeKey,
        generation,
        signal,
        onProgress: (done, total) => this.#state.publish({ progress: { done, total } }),
      });
      const { sent, cancelled, lastError } = result;
      const isLate = this.#isOver;
      if (!isLate && (cancelled || (sent === 0 && lastError !== undefined))) {
        // The sheet is still open, so another target can be tried.
        this.#state.publish(lastError === undefined ? {} : { failure: { cause: lastError } });
        return undefined;
      }
      this.#isOver = true;
      return { target: isLate ? undefined : conversation, title: target.title, result };
    } catch (cause) {
      if (!signal.aborted) this.#state.publish({ failure: { cause } });
      return undefined;
    }
  }

  /** Gives false when the run has already handed over its result. */
  close(): boolean {
    if (this.#isOver) return false;
    this.#isOver = true;
    return true;
  }

  /** What has not been sent yet stays here. */
  stop(): void {
    this.#abort?.abort();
  }
}

async function conversationOf(target: ShareTarget, session: Session): Promise<ConversationSummary> {
  if (target.kind === "conversation") return target.conversation;
  return session.openConversation({ kind: "user", id: target.contact.userId });
}
