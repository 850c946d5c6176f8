export interface WantedMark {
  /** The conversation. */
  readonly scope: string;
  /** Changes when there is something new to read. */
  readonly revision: string;
  readonly mark: () => Promise<unknown>;
}

interface RunningMark {
  readonly revision: string;
  /** Only a mark of the current epoch reports how it ended. */
  epoch: number;
  again: boolean;
}

/** Marks the chat on screen as read, once for each thing to read, one call at a time. */
export class VisibleConversationReadQueue {
  readonly #current: () => WantedMark | undefined;
  readonly #onSuccess: (scope: string) => void;
  readonly #onError: (failure: unknown, scope: string) => void;
  readonly #running = new Map<string, RunningMark>();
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
    if (!force && scope === this.#failedScope) return;
    const running = this.#running.get(scope);
    if (running) {
      if (running.revision !== revision || running.epoch !== this.#epoch) running.again = true;
      running.epoch = this.#epoch;
      return;
    }
    const isAttempted = this.#attempted?.scope === scope && this.#attempted.revision === revision;
    if (!force && isAttempted) return;
    void this.#run(wanted);
  }

  /** From here on earlier marks report nothing, and nothing counts as tried. */
  resetScope(): void {
    this.#epoch += 1;
    this.#attempted = undefined;
    this.#failedScope = undefined;
    for (const running of this.#running.values()) running.again = false;
  }

  async #run({ scope, revision, mark }: WantedMark): Promise<void> {
    const running: RunningMark = { revision, epoch: this.#epoch, again: false };
    this.#running.set(scope, running);
    this.#attempted = { scope, revision };
    if (this.#failedScope === scope) this.#failedScope = undefined;
    const failure = await failureOf(mark);
    const reports = running.epoch === this.#epoch;
    if (reports && failure) {
      this.#failedScope = scope;
      this.#onError(failure.cause, scope);
    } else if (reports) {
      this.#onSuccess(scope);
    }
    this.#running.delete(scope);
    const runsAgain = !failure && running.again && running.epoch === this.#epoch;
    if (runsAgain && this.#current()?.scope === scope) this.request();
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
