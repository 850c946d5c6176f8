export interface WantedMark {
  /** The conversation. */
  readonly scope: string;
  /** Changes when there is something new to read. */
  readonly revision: string;
  readonly mark: () => Promise<unknown>;
}

/**
 * Marks the chat on screen as read, once for each thing to read. None waits for the one before: whoever leaves the chat
 * meanwhile has seen what it is for.
 */
export class VisibleConversationReadQueue {
  readonly #current: () => WantedMark | undefined;
  readonly #onSuccess: (scope: string) => void;
  readonly #onError: (failure: unknown, scope: string) => void;
  #epoch = 0;
  #attempted: { scope: string; revision: string } | undefined;
  #failedScope: string | undefined;

  constructor(
    current: () => WantedMark | undefined,
    onSuccess: (scope: string) => void,
    onError: (failure: unknown, scope: string) => void,
  ) {
    this.#current = current;
    this.#onSuccess = onSuccess;
    this.#onError = onError;
  }

  /** A chat whose last mark failed is only marked again when forced. */
  request(force = false): void {
    const wanted = this.#current();
    if (!wanted) return;
    const { scope, revision } = wanted;
    const isAttempted = this.#attempted?.scope === scope && this.#attempted.revision === revision;
    if (!force && (isAttempted || scope === this.#failedScope)) return;
    void this.#run(wanted);
  }

  /** From here on earlier marks report nothing, and nothing counts as tried. */
  resetScope(): void {
    this.#epoch += 1;
    this.#attempted = undefined;
    this.#failedScope = undefined;
  }

  async #run({ scope, revision, mark }: WantedMark): Promise<void> {
    const epoch = this.#epoch;
    this.#attempted = { scope, revision };
    const failure = await failureOf(mark);
    if (epoch !== this.#epoch) return;
    this.#failedScope = failure && scope;
    if (failure) this.#onError(failure.cause, scope);
    else this.#onSuccess(scope);
  }
}

async function failureOf(mark: () => Promise<unknown>): Promise<{ cause: unknown } | undefined> {
  try {
    await mark();
    return undefined;
  } catch (cause) {
    return { cause };
  }
}
